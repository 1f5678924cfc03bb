import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('最近');
