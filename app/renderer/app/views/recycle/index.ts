import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('回收站');
