import { placeholderPage } from '../placeholderPage';

export default placeholderPage('回收站');
