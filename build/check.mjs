/*
 * Installs what the checks need, builds once, then runs the package's check scripts as child
 * processes. Linting, types and unit tests run side by side, the end-to-end tests after them. The
 * output of failed scripts is printed at the end, and the exit code is 1 if there are any.
 */
import { spawn } from 'node:child_process';
import { build, installPackages, installSystemPackages, root } from './setup.mjs';

installPackages();
installSystemPackages('tests');
build();

const started = performance.now();
const results = await Promise.all([check('lint'), check('types'), check('test:unit')]);
results.push(await check('test:e2e'));

const failed = results.filter((result) => !result.passed);
for (const { name, output } of failed) console.log(`\n── ${name} ──\n${output}`);
console.log(`\n${Math.round((performance.now() - started) / 1000)} s`);
console.log(`checks: ${results.length - failed.length} passed, ${failed.length} failed`);
process.exit(failed.length === 0 ? 0 : 1);

/** Runs one script of package.json; its output is shown when it ends. */
function check(name) {
  // A failing script also resolves, with `passed` false, so one failure doesn't cut the others
  // short.
  return new Promise((resolve) => {
    const child = spawn('npm', ['run', '--silent', name], {
      cwd: root,
      // With FORCE_COLOR colours are drawn whatever its value, and no summary is found in them.
      env: { ...process.env, CI: 'true', NO_COLOR: '1', FORCE_COLOR: undefined },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    let output = '';
    child.stdout.on('data', (text) => (output += text));
    child.stderr.on('data', (text) => (output += text));
    // On "close" both output streams have ended, so `output` is complete.
    child.on('close', (code) => {
      const summary = output.match(/^ *Tests .*(passed|failed).*$/m)?.[0].trim() ?? '';
      console.log(`${code === 0 ? 'passed' : 'FAILED'}  ${name}  ${summary}`);
      resolve({ name, passed: code === 0, output });
    });
  });
}
