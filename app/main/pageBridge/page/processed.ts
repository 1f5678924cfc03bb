/*
 * Wraps an object of the main process so that its results become plain data of the page. List
 * names go to `postedList`, which may answer more than once; other names go through `unblocked`,
 * and `processResult` copies what they return.
 */
import type { JsonEnvelope, SdkReadbale, ZyvoJSBridge } from '@bridge';
import type { RemoteFunction } from '@shell';
import { isListName, type ListName } from '../../sdk/listNames';
import { unblocked, type Blocking } from './unblocked';

type Sdk = ZyvoJSBridge['sdk'];

/**
 * These three are called directly and return a copy at once, not a promise.
 */
const blocking: Blocking<
  Omit<Sdk['user'] & Sdk['disk'] & Sdk['team'] & Sdk['note'] & ZyvoJSBridge['relq'], ListName>
> = {
  getUin: true,
  getOpenid: true,
  getLoginType: true,
};

/** An object of the main process whose results arrive as the window's own plain data. */
export function processed(target: object): unknown {
  return new Proxy(unblocked(target, blocking, processResult), {
    get: (methods, name) =>
      isListName(name)
        ? (...args: unknown[]) => postedList(target, name, args)
        : (Reflect.get(methods, name) as unknown),
  });
}

/** Asked for once somebody listens, and without blocking the page: lists page while it scrolls. */
function postedList(target: object, name: ListName, args: unknown[]): SdkReadbale<unknown> {
  const { followList } = target as { followList: RemoteFunction };
  // Not a promise but an object with `then` alone: nothing is sent before `then` is called, and
  // `received` may run several times.
  return {
    then(received, failed) {
      followList
        .post(name, args, received, failed)
        .catch(({ message }: Error) => failed?.({ ret: -1, msg: message }));
    },
  };
}

function processResult(result: unknown): unknown {
  if (result === undefined || result === null) return result;
  if (result instanceof Promise) return result.then(ownValue);
  return copy(result);
}

function ownValue(value: unknown): unknown {
  const envelope = value as Partial<JsonEnvelope> | null | undefined;
  // An envelope `{ str: '[1]', needParse: true }` becomes `[1]`; other values are copied.
  return envelope?.needParse ? JSON.parse(envelope.str!) : copy(value);
}

function copy(value: unknown): unknown {
  try {
    // Drops functions and undefined properties. Values JSON can't carry, such as undefined itself
    // or a cyclic object, throw here and are returned uncopied.
    return JSON.parse(JSON.stringify(value));
  } catch {
    return value;
  }
}
