import type { JsApiCall } from '@bridge';

/** A call that a web page makes by going to a `zyvo:` address; an empty record for any other. */
export function parseJsApi(address: string): JsApiCall {
  if (!/^zyvo:/i.test(address) || !URL.canParse(address)) return {};
  const { host, pathname, search } = new URL(address);
  const method = pathname.replaceAll('/', '');
  const call: JsApiCall = { scheme: 'zyvo', params: readQuery(search) };
  if (host) call.namespace = host.toLowerCase();
  if (method) call.method = method;
  return call;
}

/** A query that can't be decoded counts as none. */
function readQuery(search: string): Record<string, string | string[]> {
  try {
    decodeURIComponent(search);
  } catch {
    return {};
  }
  const query = new URLSearchParams(search);
  return Object.fromEntries(
    [...new Set(query.keys())].map((name) => {
      const values = query.getAll(name);
      return [name, values.length > 1 ? values : values[0]!];
    }),
  );
}
