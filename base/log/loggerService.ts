/*
 * Gives out loggers by category and turns each call into one line with time, level and category. A
 * logger is made at the first request for its category, together with the sink that takes its
 * lines. The service remembers the sinks, so that `shutdown` can wait for their files.
 */
import { join } from 'node:path';
import { format } from 'node:util';
import { enviroment } from '../client/enviroment';
import { RollingFile } from './rollingFile';

const levels = ['trace', 'debug', 'info', 'warn', 'error'] as const;
export type LogLevel = (typeof levels)[number];
export type Logger = Record<LogLevel, (...values: unknown[]) => void>;

const LARGEST_LOG_FILE = 10_485_760;

interface Sink {
  write(line: string): void;
  close?(): Promise<void>;
}

/** One logger a category, one file a category; in development mode all go to the standard output. */
class LoggerService {
  private readonly loggers_ = new Map<string, Logger>();
  private readonly sinks_: Sink[] = [];

  getLogger(category: string): Logger {
    // Asking twice must give the same logger: a second `RollingFile` on the same path would count
    // its size and roll it on its own.
    const known = this.loggers_.get(category);
    if (known) return known;
    const logger = this.createLogger_(category);
    this.loggers_.set(category, logger);
    return logger;
  }

  /** Resolves when everything written so far lies on the disk. */
  async shutdown(): Promise<void> {
    // The standard output has no `close` and counts as done at once.
    await Promise.all(this.sinks_.map(async (sink) => sink.close?.()));
  }

  private createLogger_(category: string): Logger {
    const sink: Sink = enviroment.devMode
      ? { write: (line) => process.stdout.write(line) }
      : new RollingFile(join(enviroment.logPath, enviroment.appName, category), LARGEST_LOG_FILE);
    this.sinks_.push(sink);
    const writeAs =
      (level: LogLevel) =>
      (...values: unknown[]) =>
        sink.write(
          `[${new Date().toISOString()}] [${level.toUpperCase()}] ${category} - ${format(...values)}\n`,
        );
    return Object.fromEntries(levels.map((level) => [level, writeAs(level)])) as Logger;
  }
}

export const loggerService = new LoggerService();
/**
 * Made while this module loads, so the settings in `enviroment` are read for it at that moment.
 */
export const logger = loggerService.getLogger('common');
