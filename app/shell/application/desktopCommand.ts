/**
 * A command as desktop entries write it. Quotes only where they are needed: desktops without a file
 * manager open addresses with a script that doesn't understand them.
 */
export function desktopCommand(command: string[]): string {
  return command.map(quoted).join(' ');
}

function quoted(argument: string): string {
  if (/^[\w./:@+=,-]+$/.test(argument)) return argument;
  return `"${argument
    .replace(/[\\"`$]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`;
}
