import { placeholderPage } from '../placeholderPage';

export default placeholderPage('笔记');
