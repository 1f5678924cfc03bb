/** A broken line costs no more than one. */
export const PIECE_SIZE = 4 * 1024 * 1024;

/** Sends the chosen files one after the other. When the line breaks or too many send, it tries again. */
export const dropScript = `
const find = (selector, within = document) => within.querySelector(selector);
const [drop, chooser, time] = [find('.drop'), find('[type=file]'), find('time')];
const [sender, asking] = [find('#sender'), find('.asking')];
let queue = Promise.resolve();
let unfinished = 0;
/** Whoever gives no name is asked once, before anything goes up: it can't be added later. */
let answered;

if (time) {
  const manner = { dateStyle: 'long', timeStyle: 'short' };
  time.textContent = new Date(time.dateTime).toLocaleString('zh-CN', manner);
}
onbeforeunload = (event) => { if (unfinished > 0) event.preventDefault(); };
chooser.onchange = () => {
  for (const file of chooser.files) enqueue(file, addRow(file));
  chooser.value = '';
};
ondragover = (event) => { event.preventDefault(); drop.classList.add('is-over'); };
ondragleave = () => drop.classList.remove('is-over');
ondrop = (event) => {
  event.preventDefault();
  drop.classList.remove('is-over');
  for (const item of event.dataTransfer.items) {
    const file = item.getAsFile();
    if (!file) continue;
    if (item.webkitGetAsEntry()?.isDirectory) show(addRow(file), 'is-failed', '请先压缩文件夹');
    else enqueue(file, addRow(file));
  }
};

function addRow(file) {
  const row = find('template').content.firstElementChild.cloneNode(true);
  find('.name', row).textContent = file.name;
  find('button', row).onclick = () => enqueue(file, row);
  return find('.sent').appendChild(row);
}

function show(row, state, text) {
  row.className = state;
  find('.state', row).textContent = text;
}

async function nameOfSender() {
  if (sender && !sender.value.trim()) await (answered ??= askForName());
  return sender?.value ?? '';
}

function askForName() {
  asking.hidden = false;
  sender.focus();
  return new Promise((resolve) => {
    find('button', asking).onclick = resolve;
    sender.onkeydown = ({ key, isComposing }) => { if (key === 'Enter' && !isComposing) resolve(); };
  }).then(() => (asking.hidden = true));
}

function enqueue(file, row) {
  unfinished += 1;
  find('button', row).hidden = true;
  show(row, '', '等待上传');
  const naming = nameOfSender();
  queue = queue
    .then(async () => send(file, row, await naming))
    .then(() => show(row, 'is-done', '上传成功'))
    .catch((error) => {
      show(row, 'is-failed', error.message);
      find('button', row).hidden = false;
    })
    .finally(() => (unfinished -= 1));
}

async function send(file, row, sender) {
  show(row, '', '正在上传');
  const { name, size, lastModified } = file;
  const facts = { name, size, modified: lastModified, sender };
  const { id } = await ask('POST', drop.dataset.address, new URLSearchParams(facts));
  let offset = 0;
  do {
    const piece = file.slice(offset, offset + ${PIECE_SIZE});
    await ask('PUT', '/piece/' + id + '?offset=' + offset, piece, ({ loaded }) => {
      find('.meter i', row).style.width = (100 * (offset + loaded)) / file.size + '%';
    });
    offset += piece.size;
  } while (offset < file.size);
}

async function ask(method, address, body, onprogress = null) {
  let problem = '网络连接中断';
  for (const pause of [0, 1, 2, 4, 8]) {
    if (pause) await new Promise((resolve) => setTimeout(resolve, pause * 1000));
    const patience = 300000;
    const begun = performance.now();
    const request = Object.assign(new XMLHttpRequest(), { responseType: 'json', timeout: patience });
    request.upload.onprogress = (event) => {
      request.timeout = performance.now() - begun + patience;
      onprogress?.(event);
    };
    request.open(method, address);
    await new Promise((resolve) => { request.onloadend = resolve; request.send(body); });
    if (request.status === 200 && request.response) return request.response;
    if (request.status === 200) throw new Error('请刷新页面后重试');
    if (request.status) problem = request.response?.msg ?? '上传失败';
    if (request.status && request.status !== 503) break;
  }
  throw new Error(problem);
}
`;
