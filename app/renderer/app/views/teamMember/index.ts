import { placeholderPage } from '../placeholderPage';

export default placeholderPage('成员');
