import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';

const PART = 64 * 1024;

/** Passes connections on to a port of this machine, slowly enough to cut them on the way. */
export class SlowRelay {
  /** Bytes passed to the service and from it. */
  passed = 0;
  private readonly sockets = new Set<Socket>();
  private readonly server: Server;

  /** `pause` in milliseconds after every 64 KiB of a connection. */
  constructor(target: number, pause: number) {
    this.server = createServer((client) => {
      client.on('error', () => {});
      const service = connect(target, '127.0.0.1', () => {
        this.pass(client, service, pause);
        this.pass(service, client, pause);
      });
      service.on('error', () => client.destroy());
    });
  }

  listen(): Promise<number> {
    return new Promise((resolve) => {
      this.server.listen(0, '127.0.0.1', () => {
        resolve((this.server.address() as AddressInfo).port);
      });
    });
  }

  cutAll(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  close(): void {
    this.server.close();
    this.cutAll();
  }

  private pass(from: Socket, to: Socket, pause: number): void {
    this.sockets.add(from);
    from.on('data', (bytes: Buffer) => {
      this.passed += bytes.length;
      to.write(bytes);
      from.pause();
      setTimeout(() => from.resume(), (pause * bytes.length) / PART);
    });
    from.on('close', () => {
      this.sockets.delete(from);
      to.destroy();
    });
  }
}
