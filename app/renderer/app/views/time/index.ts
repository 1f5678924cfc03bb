import { placeholderPage } from '../placeholderPage';

export default placeholderPage('时光轴');
