/*
 * Asks an HTTP proxy with CONNECT for a way to a host and hands over the bare socket once it
 * agrees. A refusal, an error or silence ends in a `ProxyFailure`, with a status only if the proxy
 * answered.
 */
import { request } from 'node:http';
import type { LookupFunction, Socket } from 'node:net';
import { lookupAddress } from '../settings/localAddress';
import { ProxyFailure } from './failures';
import { proxyHeaders, type Proxy } from './proxy';

const PATIENCE = 15_000;

/** A connection to the host that passes through the proxy unread. Rejects with a `ProxyFailure`. */
export function openTunnel(proxy: Proxy, host: string, port: number): Promise<Socket> {
  const target = `${host}:${port}`;
  return new Promise((resolve, reject) => {
    const tunnel = request({
      method: 'CONNECT',
      agent: false,
      host: proxy.address,
      port: proxy.port,
      path: target,
      headers: { host: target, ...proxyHeaders(proxy) },
      lookup: lookupAddress as LookupFunction,
      timeout: PATIENCE,
    });
    // The event alone ends nothing: destroying the request raises the error that rejects below.
    tunnel.on('timeout', () => tunnel.destroy(new Error('The proxy does not answer')));
    tunnel.on('error', ({ message }) => reject(new ProxyFailure(message)));
    tunnel.on('connect', ({ statusCode }, socket) => {
      // 0 lifts the time limit, so that a quiet tunnel may last; the call returns the socket.
      if (statusCode === 200) return resolve(socket.setTimeout(0));
      socket.destroy();
      reject(new ProxyFailure(`The proxy answered ${statusCode}`, statusCode));
    });
    tunnel.end();
  });
}
