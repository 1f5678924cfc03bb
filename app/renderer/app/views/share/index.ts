import { placeholderPage } from '../placeholderPage';

export default placeholderPage('分享链接');
