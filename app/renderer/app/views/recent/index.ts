import { placeholderPage } from '../placeholderPage';

export default placeholderPage('最近');
