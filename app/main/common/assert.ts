import { enviroment } from '@base/client/enviroment';
import { logger } from '@base/log/loggerService';

/** Gives the value back. A false one throws in development mode and is logged otherwise. */
export function assert<Value>(value: Value, message: string): Value {
  if (value) return value;
  if (enviroment.devMode) throw new Error(message);
  logger.error(message);
  return value;
}
