import { placeholderPage } from '../placeholderPage';

export default placeholderPage('传输列表');
