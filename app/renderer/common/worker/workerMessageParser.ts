export interface WorkerMessage {
  category: unknown;
  cmd: unknown;
  key: string;
  value: unknown;
}

export const WorkerMessageParser = {
  parse(message: unknown): WorkerMessage {
    const { category, cmd, key, value } = (message ?? {}) as Record<string, unknown>;
    return { category, cmd, key: String(key), value };
  },
};
