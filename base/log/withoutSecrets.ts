/** A command line as a log may show it: without the password that a link may carry. */
export function withoutSecrets(commandLine: readonly string[]): string[] {
  return commandLine.map((argument) =>
    argument.replace(/(sharePwd(?:=|%3D))[^&]*/gi, (_, name: string) => `${name}***`),
  );
}
