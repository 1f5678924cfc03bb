/** What to tell the user who has typed a server or a port that no proxy can have; else nothing. */
export function proxyFault(server: string, port: string | number): string | undefined {
  if (!isServerName(server.trim())) return '请输入代理服务器的地址，例如 192.168.1.10';
  const number = Number(port);
  const isPort = Number.isInteger(number) && number >= 1 && number <= 65535;
  return isPort ? undefined : '端口应为 1 到 65535 之间的数字';
}

function isServerName(text: string): boolean {
  return URL.canParse(/^https?:\/\//.test(text) ? text : `http://${text}`) && !/[\s@]/.test(text);
}
