import type { JsApiCall } from '../../bridge';

/** A call that a web page makes by going to a `zyvo:` address; an empty record for any other. */
export function parseJsApi(address: string): JsApiCall {
  if (!/^zyvo:/i.test(address) || !URL.canParse(address)) return {};
  // The scheme is none of the web's, so its host and path would be read as one text.
  const { host, pathname, searchParams } = new URL(address.replace(/^zyvo:/i, 'http:'));
  const method = pathname.replaceAll('/', '');
  const call: JsApiCall = { scheme: 'zyvo', params: toRecord(searchParams) };
  if (host) call.namespace = host.toLowerCase();
  if (method) call.method = method;
  return call;
}

function toRecord(query: URLSearchParams): Record<string, string | string[]> {
  const names = [...new Set(query.keys())];
  return Object.fromEntries(
    names.map((name) => {
      const values = query.getAll(name);
      return [name, values.length > 1 ? values : values[0]!];
    }),
  );
}
