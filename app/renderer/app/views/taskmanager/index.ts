import { initUpload } from '@features/upload';
import { placeholderPage } from '../recipe/placeholderPage';

initUpload();

export default placeholderPage('传输列表');
