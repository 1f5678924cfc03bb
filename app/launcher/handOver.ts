import { readSettings } from '@base/settings';
import { RunningClient } from './runningClient';

/** Before anything is installed or built: a client that runs takes the start, and keeps its files. */
const { applicationData } = readSettings({ ...process.env, ZYVO_SERVICE: '' });
if (await new RunningClient(applicationData).takes(process.argv)) process.exit(0);
