/** The three reporters. They write into the log folder; with no address set, nothing leaves the machine. */
export { InitReporter, reportWindowError, type Reporters } from './initReporter';
