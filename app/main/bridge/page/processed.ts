import type { JsonEnvelope, ZyvoJSBridge } from '@bridge';
import { unblocked, type Blocking } from './unblocked';

type Sdk = ZyvoJSBridge['sdk'];

const blocking: Blocking<
  Sdk['user'] & Sdk['disk'] & Sdk['team'] & Sdk['note'] & ZyvoJSBridge['relq']
> = {
  getUin: true,
  getOpenid: true,
  getLoginType: true,
  fetchDirFileList: true,
  fetchDirFileBatchList: true,
  fetchDirList: true,
  fetchFileList: true,
  fetchLibFileList: true,
  fetchSafeBoxList: true,
};

/** An object of the main process whose results arrive as the window's own plain data. */
export function processed(target: object): unknown {
  return unblocked(target, blocking, processResult);
}

export function processResult(result: unknown): unknown {
  if (result === undefined || result === null) return result;
  if (isMultiShot(result)) return result;
  if (result instanceof Promise) return result.then(ownValue);
  return copy(result);
}

function ownValue(value: unknown): unknown {
  const envelope = value as Partial<JsonEnvelope> | null | undefined;
  return envelope?.needParse ? JSON.parse(envelope.str!) : copy(value);
}

/** Asked without a question to the main process: its methods are known here. */
function isMultiShot(result: unknown): boolean {
  return typeof result === 'object' && result !== null && 'nocopy' in result;
}

function copy(value: unknown): unknown {
  try {
    return JSON.parse(JSON.stringify(value));
  } catch {
    return value;
  }
}
