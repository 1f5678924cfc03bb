import { request as httpRequest, type ClientRequest, type RequestOptions } from 'node:http';
import { request as httpsRequest } from 'node:https';
import type { Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import { lookupAddress } from '@base/settings/localAddress';
import type { NetProxyData } from './records';

export interface ServiceAnswer {
  status: number;
  text: string;
}

const patience = 15_000;
const longestAnswer = 1 << 20;

/** Posts a JSON text, through the user's proxy where there is one. */
export async function postJson(
  address: string,
  body: unknown,
  proxy?: NetProxyData,
): Promise<ServiceAnswer> {
  const target = new URL(address);
  const text = JSON.stringify(body);
  const options: RequestOptions = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(text) },
    lookup: lookupAddress as RequestOptions['lookup'],
    signal: AbortSignal.timeout(patience),
  };
  if (proxy?.proxy_type !== 'http' || !proxy.url) {
    const request = target.protocol === 'https:' ? httpsRequest : httpRequest;
    return exchange(request(target, options), text);
  }
  if (target.protocol === 'https:') {
    const tunnel = await openTunnel(target, proxy);
    const createConnection = () => connectSecurely({ socket: tunnel, servername: target.hostname });
    return exchange(httpsRequest(target, { ...options, createConnection }), text);
  }
  const headers = { ...options.headers, Host: target.host, ...authorization(proxy) };
  return exchange(httpRequest({ ...options, ...placeOf(proxy), path: target.href, headers }), text);
}

function exchange(request: ClientRequest, body: string): Promise<ServiceAnswer> {
  return new Promise((resolve, reject) => {
    request.on('error', reject);
    request.on('response', (response) => {
      let text = '';
      response.setEncoding('utf8');
      response.on('error', reject);
      response.on('data', (piece: string) => {
        text += piece;
        if (text.length > longestAnswer) request.destroy(new Error('The answer is too long'));
      });
      response.on('end', () => resolve({ status: response.statusCode ?? 0, text }));
    });
    request.end(body);
  });
}

function openTunnel(target: URL, proxy: NetProxyData): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const path = `${target.hostname}:${target.port || 443}`;
    const request = httpRequest({
      ...placeOf(proxy),
      method: 'CONNECT',
      path,
      headers: { Host: path, ...authorization(proxy) },
      signal: AbortSignal.timeout(patience),
    });
    request.on('error', reject);
    request.on('response', () => reject(new Error('The proxy opens no tunnel')));
    request.on('connect', ({ statusCode }, socket) => {
      if (statusCode === 200) return resolve(socket as Socket);
      socket.destroy();
      reject(new Error(`The proxy refused with ${statusCode}`));
    });
    request.end();
  });
}

/** People write a proxy's address with and without the scheme. */
function placeOf({ url, net_port }: NetProxyData): RequestOptions {
  const { hostname, port } = new URL(/^\w+:\/\//.test(url) ? url : `http://${url}`);
  return {
    host: hostname,
    port: Number(net_port) || Number(port) || 80,
    lookup: lookupAddress as RequestOptions['lookup'],
  };
}

function authorization({ user, password }: NetProxyData): Record<string, string> {
  if (!user) return {};
  const credentials = Buffer.from(`${user}:${password}`).toString('base64');
  return { 'Proxy-Authorization': `Basic ${credentials}` };
}
