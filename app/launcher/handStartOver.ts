import { OWN_SERVICE, wasFound } from '@base/client/chosenService';
import { ownServiceAddress, readSettings } from '@base/settings';
import { isWebAddress } from '@base/webAddresses';
import { RunningClient } from './runningClient';
import { showProblem } from './showProblem';

/** Ends this program when a client that runs takes the start, or when no client can have the address that it names. */
export async function handStartOver(programs: string): Promise<void> {
  const named = process.env.ZYVO_SERVICE;
  const { applicationData, serviceAddress: usual } = readSettings({
    ...process.env,
    ZYVO_SERVICE: '',
  });
  const address = named === OWN_SERVICE ? ownServiceAddress(applicationData) : named || usual;
  if (!isWebAddress(address)) {
    const example = 'http://192.168.1.20:21080';
    await showProblem(programs, `服务地址“${address}”不完整，应像 ${example} 这样以 http:// 开头`);
    process.exit(0);
  }
  // Somebody else's service may have had the own one's address: its client makes way, too.
  const isOthers = named === OWN_SERVICE && wasFound(applicationData, address);
  const service = isOthers ? OWN_SERVICE : named && new URL(address).origin;
  if (await new RunningClient(applicationData).takes(process.argv, service)) process.exit(0);
}
