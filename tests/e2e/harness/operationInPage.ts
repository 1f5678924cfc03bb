import type { Page } from 'playwright-core';

/** Asks for an operation on the main window's bus, as the handlers of outside requests do. */
export async function askForOperation(page: Page, name: string, options: object): Promise<void> {
  await page.evaluate(`(async () => {
    const scripts = document.querySelectorAll('script[type=module][src], link[rel=modulepreload]');
    const modules = await Promise.all([...scripts].map(({ src, href }) => import(src || href)));
    const bus = modules.flatMap(Object.values).find((value) => value?.emit && value.release);
    bus.emit('operator:action', ${JSON.stringify(name)}, ${JSON.stringify(options)});
  })()`);
}
