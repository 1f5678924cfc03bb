import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('时光轴');
