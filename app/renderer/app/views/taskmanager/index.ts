import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('传输列表');
