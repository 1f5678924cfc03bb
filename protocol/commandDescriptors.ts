import type protobuf from 'protobufjs';

interface Descriptor {
  fields?: Record<string, { type: string; keyType?: string }>;
  extend?: string;
  type?: string;
  nested?: Record<string, Descriptor>;
}

/**
 * The part of the descriptors that one command needs: the envelope with nothing but its request
 * and answer. Compiling all commands takes many times as long as most programs can spare at start.
 */
export function commandDescriptors(all: protobuf.INamespace, command: string): protobuf.INamespace {
  const messages = (all.nested!.zyvo as Descriptor).nested!;
  const needed: Record<string, Descriptor> = {};
  const add = (name: string): void => {
    const descriptor = messages[name];
    if (!descriptor || needed[name]) return;
    needed[name] = descriptor;
    if (descriptor.type) add(descriptor.type);
    for (const type of typesWithin(descriptor)) add(type);
  };
  for (const name of ['MsgBody', `${command}MsgReq_body`, `${command}MsgRsp_body`]) add(name);
  return { nested: { zyvo: { nested: needed as protobuf.INamespace['nested'] } } };
}

export function hasCommand(all: protobuf.INamespace, command: string): boolean {
  return `${command}MsgReq_body` in (all.nested!.zyvo as Descriptor).nested!;
}

function typesWithin({ fields = {}, nested = {} }: Descriptor): string[] {
  const types = Object.values(fields).map(({ type }) => type.replace(/^\.?zyvo\./, ''));
  return [...types, ...Object.values(nested).flatMap(typesWithin)];
}
