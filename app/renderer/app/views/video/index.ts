import { placeholderPage } from '../placeholderPage';

export default placeholderPage('视频');
