import { readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs';

/**
 * Whether a program of this user holds the socket file, or the name that begins with "@". Anybody can give
 * a socket of theirs the same name. Only Linux tells.
 */
export function isOwnSocket(name) {
  try {
    const sockets = readFileSync('/proc/net/unix', 'utf8')
      .split('\n')
      .filter((line) => line.includes(` ${name}`))
      .map((line) => `socket:[${line.trim().split(/\s+/)[6]}]`);
    return sockets.length > 0 && readdirSync('/proc').some((process) => holds(process, sockets));
  } catch {
    return false;
  }
}

function holds(id, sockets) {
  const folder = `/proc/${id}/fd`;
  const leadsTo = (file) => ifThere(() => readlinkSync(`${folder}/${file}`));
  return ifThere(() => {
    if (statSync(folder).uid !== process.getuid()) return false;
    return readdirSync(folder).some((file) => sockets.includes(leadsTo(file)));
  });
}

/** A program may just be ending, and a file be closed. */
function ifThere(look) {
  try {
    return look();
  } catch {
    return false;
  }
}
