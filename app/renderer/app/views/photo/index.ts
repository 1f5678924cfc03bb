import { placeholderPage } from '../placeholderPage';

export default placeholderPage('图片');
