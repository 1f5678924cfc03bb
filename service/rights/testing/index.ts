export { askBy, openPage, type Exchange, type Known, type Person } from './ask';
export {
  commandsThatTell,
  pagesThatTell,
  silentCommands,
  silentPages,
  type PlaceName,
} from './lines';
