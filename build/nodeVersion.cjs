/** Old versions of Node.js, as some systems have them, can read this file, but none of the others. */
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(
    `This needs Node.js 20.19 or newer, from https://nodejs.org; here is ${process.version}.`,
  );
  process.exit(1);
}
