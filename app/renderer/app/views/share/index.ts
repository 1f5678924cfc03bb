import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('分享链接');
