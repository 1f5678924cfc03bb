import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('图片');
