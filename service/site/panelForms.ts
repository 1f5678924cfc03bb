/**
 * The script of forms inside the client, where the browser's own messages are foreign and there is
 * no way back from its error page: a form leaves, once, only when the service is there to take it.
 */
export const GUARD_FORMS = `{
  const tell = (text) => (document.querySelector('.problem').textContent = text);
  addEventListener('invalid', (event) => {
    event.preventDefault();
    const field = event.target.form.querySelector(':invalid');
    tell('请填写' + field.labels[0].firstChild.textContent.trim());
    field.focus();
  }, true);
  addEventListener('submit', async (event) => {
    event.preventDefault();
    const { target: form, submitter } = event;
    if (form.ariaBusy) return;
    form.ariaBusy = true;
    const options = { cache: 'no-store', signal: AbortSignal.timeout(10000) };
    const isThere = await fetch('/favicon.ico', options).then(({ ok }) => ok, () => false);
    if (!isThere) form.ariaBusy = null;
    if (!isThere) return tell('网络连接失败，请稍后重试');
    const pressed = { type: 'hidden', name: submitter?.name ?? '' };
    form.append(Object.assign(document.createElement('input'), pressed));
    form.submit();
  });
}`;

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
