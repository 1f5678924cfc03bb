import { postCommand, send, TransportError } from './envelope';
import { engineCodes } from './retMsgs';
import { uploadConfig } from './uploadConfig';

const SHORTEST_TEST = 1000;
const LARGEST_PROBE = 32 * 1024 * 1024;
const LETTER_A = 0x61;

export const speedTest = {
  /** Bytes a second. The probe doubles until it takes a second, or has reached its bound. */
  async run(size = 512 * 1024): Promise<number> {
    const blob = new Blob([new Uint8Array(Math.min(size, LARGEST_PROBE)).fill(LETTER_A)]);
    const command = { cmd: 247123, name: 'SpeedTest', data: { req: { direction: 0 }, blob } };
    const started = performance.now();
    await postCommand(uploadConfig.backupUploadUrl, command).catch(asUnanswered);
    const spend = Math.max(1, Math.round(performance.now() - started));
    const speed = Math.trunc(blob.size / (spend / 1000));
    console.log('s:', spend / 1000, 'Byte/s:', speed);
    return spend < SHORTEST_TEST && size < LARGEST_PROBE ? speedTest.run(size * 2) : speed;
  },

  /** Resolves when the backup address answers at all. */
  async detectNetwork(): Promise<void> {
    await send('GET', `${uploadConfig.backupUploadUrl}?cmd=247163`).catch(asUnanswered);
  },
};

function asUnanswered({ ret, msg }: TransportError): never {
  const isSilence = ret === engineCodes.timeout || ret === engineCodes.cancelled;
  throw new TransportError(isSilence ? engineCodes.noAnswer : ret, msg);
}
