/** Stand-ins for the three reporters: they write into the log folder and send nothing. */
export { InitReporter, type Reporters } from './initReporter';
