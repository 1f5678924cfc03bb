/**
 * The script of forms inside the client, where the browser's own messages are foreign and there is
 * no way back from its error page: a form stays, with all that was typed, until the page to which it leads has come.
 * It may be sent again when the service has taken it already, which does no harm to what such forms ask for.
 */
export const GUARD_FORMS = `{
  const tell = (text) => (document.querySelector('.problem').textContent = text);
  addEventListener('invalid', (event) => {
    event.preventDefault();
    const field = event.target.form.querySelector(':invalid');
    tell('请填写' + field.labels[0].firstChild.textContent.trim());
    field.focus();
  }, true);
  const send = async (form, submitter) => {
    const answer = await fetch(form.action, {
      method: 'POST',
      body: new URLSearchParams(new FormData(form, submitter)),
      signal: AbortSignal.timeout(20000),
    });
    const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
    if (answer.redirected && answer.ok) return location.assign(answer.url);
    form.ariaBusy = null;
    tell((page.querySelector('.problem') ?? page.querySelector('h1')).textContent);
    form.querySelector('[type=password]')?.select();
  };
  addEventListener('submit', (event) => {
    event.preventDefault();
    const { target: form, submitter } = event;
    if (form.ariaBusy) return;
    form.ariaBusy = true;
    tell('');
    send(form, submitter).catch(() => {
      form.ariaBusy = null;
      tell('网络连接失败，请稍后重试');
    });
  });
}`;

/** Esc closes the client's dialog also from within its frame, but an open list of choices first. */
export const PASS_ON_ESCAPE = `
  addEventListener('keydown', ({ key, repeat, isComposing, defaultPrevented, target }) => {
    if (key !== 'Escape' || repeat || isComposing || defaultPrevented) return;
    if (!target.closest('option')) parent.postMessage({ action: 'close' }, '*');
  });
`;

/**
 * In a browser whoever presses twice on a slow line means it once, too. Who comes back may send the form again, and
 * `carryOutOnce` tells that from what the browser sends again.
 */
export const SEND_ONCE = `
  addEventListener('pageshow', () => [...document.forms].forEach((form) => (form.ariaBusy = null)));
  addEventListener('submit', (event) => {
    if (event.target.ariaBusy) event.preventDefault();
    event.target.ariaBusy = true;
  });
  addEventListener('formdata', ({ formData }) => formData.append('sent', Math.random()));
`;

/** Calls of the client look like any link, but the browser doesn't show their addresses. */
export const HIDE_CALLS = `
  for (const link of [...document.links].filter(({ protocol }) => protocol === 'zyvo:')) {
    const { href } = link;
    link.removeAttribute('href');
    link.role = 'link';
    link.tabIndex = 0;
    link.onclick = () => (location = href);
    link.onkeydown = ({ key }) => key === 'Enter' && link.click();
  }
`;
