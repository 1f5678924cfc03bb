import { constants } from '../constants';
import { cookie } from '../cookie';
import { report } from '../report';
import { levels, type Entry, type EntryCache, type Level } from './entries';
import { followPointer } from './followPointer';
import { readExpression } from './readExpression';
import { toPieces, toText } from './toText';
import './debugPanel.css';

const MOST_ROWS = 3000;
const icons: Record<Level, string> = { log: '└', error: 'x', warn: '!', debug: '√', dir: 'dir' };

/** The window's log inside the window, with filters and an input line. */
export class DebugPanel {
  private readonly root = element('div', 'debug-panel');
  private readonly list = element('div', 'debug-panel-list');
  private readonly input = element('input', 'debug-panel-input');
  private readonly history: string[] = [];
  private historyPosition: number | undefined;
  private canRestore = false;

  constructor(
    private readonly cache: EntryCache,
    private readonly logger: Record<Level, (...args: unknown[]) => void>,
  ) {
    this.root.hidden = true;
    this.root.append(this.buildHeader(), this.list, this.buildPrompt());
    document.body.append(this.root);
    this.showEntries(cache.all());
  }

  show(): void {
    this.root.hidden = false;
    this.input.focus();
  }

  add({ level, args, namespace }: Entry): void {
    const row = element('div', `debug-panel-row ${level}`);
    row.append(`${icons[level]} `);
    if (namespace) row.append(element('b', 'debug-panel-name', namespace), ' ');
    args.forEach((value, index) => row.append(...(index > 0 ? [' '] : []), ...toNodes(value)));
    this.addRow(row);
  }

  private addRow(row: HTMLElement): void {
    this.list.append(row);
    if (this.list.childElementCount > MOST_ROWS) this.list.firstElementChild!.remove();
  }

  private showEntries(entries: readonly Entry[]): void {
    this.list.replaceChildren();
    for (const entry of entries) this.add(entry);
  }

  private buildHeader(): HTMLElement {
    const header = element('header');
    const title = element('span', 'debug-panel-title', 'Console');
    title.title = '控制台';
    followPointer(title, this.root);

    const isDebugging = cookie.get('debug') === 'on';
    const size = button('H', '放大', () => {
      const enlarged = this.root.classList.toggle('enlarged');
      size.textContent = enlarged ? 'M' : 'H';
      size.title = enlarged ? '缩小' : '放大';
    });
    const debugging = button('D', `调试模式已${isDebugging ? '开启' : '关闭'}`, () =>
      this.switchDebugging(isDebugging ? 'off' : 'on'),
    );
    debugging.classList.toggle('on', isDebugging);
    header.append(
      title,
      button('P', '上报日志', () => this.upload()),
      debugging,
      button('S', '刷新', () => window.location.reload()),
      size,
      button('R', '还原所有日志', () => this.restore()),
      button('C', '清除所有日志', () => this.filter([])),
      button('X', '关闭', () => (this.root.hidden = true)),
    );
    return header;
  }

  private buildPrompt(): HTMLElement {
    const prompt = element('label', 'debug-panel-prompt', '>');
    this.input.title = '输入控制台命令或表达式';
    this.input.addEventListener('keydown', (event) => {
      event.stopPropagation();
      if (event.key === 'Enter') this.run(this.input.value);
      if (event.key === 'ArrowUp') this.walkHistory(-1);
      if (event.key === 'ArrowDown') this.walkHistory(1);
    });
    prompt.append(this.input);
    return prompt;
  }

  private run(line: string): void {
    this.history.push(line);
    this.historyPosition = undefined;
    const entries = this.findFiltered(line);
    if (entries) {
      this.filter(entries);
      return;
    }
    const value = this.read(line.replaceAll(';', ' '));
    if (!/_console\.(log|error|warn|debug)/.test(line)) {
      const row = element('div', 'debug-panel-row');
      row.append(element('div', 'debug-panel-echo', line), ...toNodes(value));
      this.addRow(row);
      this.input.value = '';
    }
    this.list.scrollTop = this.list.scrollHeight;
  }

  /** What a filter command asks for; undefined when the line is none. */
  private findFiltered(line: string): readonly Entry[] | undefined {
    if (line === 'filter all') return this.cache.all();
    const level = levels.find((each) => line === `filter ${each}`);
    if (level) return this.cache.ofLevel(level);
    const command = line.trim();
    return command.includes('filter namespace')
      ? this.cache.ofNamespace(command.slice('filter namespace '.length))
      : undefined;
  }

  private read(expression: string): unknown {
    const entries = Object.fromEntries(levels.map((level) => [level, this.cache.ofLevel(level)]));
    try {
      return readExpression(expression, { _console: this.logger, cache: entries });
    } catch {
      return '';
    }
  }

  private filter(entries: readonly Entry[]): void {
    this.showEntries(entries);
    this.canRestore = true;
  }

  private restore(): void {
    if (!this.canRestore) return;
    this.showEntries(this.cache.all());
    this.canRestore = false;
  }

  private walkHistory(step: number): void {
    const position = (this.historyPosition ?? this.history.length) + step;
    const line = this.history[position];
    if (line === undefined) return;
    this.historyPosition = position;
    this.input.value = line;
  }

  private switchDebugging(state: 'on' | 'off'): void {
    cookie.set('debug', state, { domain: constants.DOMAIN, expires: 86_400_000 });
    this.logger.log(`调试模式 ${state}`);
    setTimeout(() => window.location.reload(), 500);
  }

  private upload(): void {
    const lines = this.cache.all().map(({ namespace, args }) => {
      const text = toText(args[0]);
      return namespace ? `[${namespace}] ${text}` : text;
    });
    if (lines.length > 0) report.log({ key: 'quelm.reportlog', log: lines });
  }
}

function toNodes(value: unknown): (string | Node)[] {
  return toPieces<string | Node>(value, (text) => element('i', 'debug-panel-value', text));
}

function button(label: string, title: string, click: () => void): HTMLButtonElement {
  const made = element('button', '', label);
  made.title = title;
  made.addEventListener('click', click);
  return made;
}

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, className = '', text = '') {
  const made = document.createElement(name);
  made.className = className;
  made.textContent = text;
  return made;
}
