/*
 * Writes console output of the windows into the main log. Single lines and batches meet in one
 * private writer that marks and tints the text, while the event methods register nothing and only
 * log.
 */
import { lightblue, logger, type LogLevel } from '../common';

/** Console lines of the windows, written into the main log. */
export class UIConsole {
  constructor() {
    logger.info('[console] init');
    logger.info('[console] open');
  }

  log(text: string): void {
    this.write_('debug', text);
  }

  trace(text: string): void {
    this.write_('trace', text);
  }

  debug(text: string): void {
    this.write_('debug', text);
  }

  info(text: string): void {
    this.write_('info', text);
  }

  warn(text: string): void {
    this.write_('warn', text);
  }

  error(text: string): void {
    this.write_('error', text);
  }

  process(entries: { level: string; message: string }[]): void {
    if (!Array.isArray(entries)) return;
    for (const entry of entries) {
      // The level becomes a method name on the logger, so one outside the set, such as 'log',
      // falls back to 'debug'.
      const level = levels.has(entry?.level) ? (entry.level as LogLevel) : 'debug';
      this.write_(level, entry?.message);
    }
  }

  on(event: string): void {
    logger.info(`[console] on ${event}`);
  }

  once(event: string): void {
    logger.info(`[console] once ${event}`);
  }

  close(): Promise<void> {
    logger.info('[console] close');
    return Promise.resolve();
  }

  private write_(level: LogLevel, text: unknown): void {
    // Passed as the argument of '%s', so percent signs in the text aren't read as placeholders.
    logger[level]('%s', lightblue(`[renderer] ${String(text)}`));
  }
}

const levels = new Set<string>(['trace', 'debug', 'info', 'warn', 'error']);
