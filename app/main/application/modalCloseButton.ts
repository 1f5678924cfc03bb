/** The method that the close button of a modal page calls. */
export const CLOSE_CALL = { namespace: 'titlebar', method: 'close' } as const;

/**
 * Lays a close button over a page of the web. The page's own styles and scripts can't reach into
 * it; all that a click does is to ask the client to close the window.
 */
export const closeButtonScript = `(() => {
  const host = document.createElement('div');
  host.style.cssText = 'all: initial; position: fixed; top: 10px; right: 10px; z-index: 2147483647';
  const button = document.createElement('button');
  button.type = 'button';
  button.title = '关闭';
  button.setAttribute('aria-label', '关闭');
  button.style.cssText = 'all: initial; box-sizing: border-box; width: 32px; height: 32px; ' +
    'border-radius: 8px; cursor: pointer; text-align: center; font: 22px/30px sans-serif; ' +
    'color: #4E5969; background: rgba(255, 255, 255, .85)';
  button.textContent = '\\u00d7';
  button.addEventListener('click', () => {
    location.href = 'zyvo://${CLOSE_CALL.namespace}/${CLOSE_CALL.method}';
  });
  host.attachShadow({ mode: 'closed' }).append(button);
  document.documentElement.append(host);
})()`;
