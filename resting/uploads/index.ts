/** An upload engine that needs nothing but the page. It rests until a page configures it. */
export { webUploader } from './webUploader';
