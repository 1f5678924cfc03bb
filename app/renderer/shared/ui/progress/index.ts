export { oneAtATime, showWhile, trackProgress } from './trackProgress';
export { zvProgress } from './zvProgress';
