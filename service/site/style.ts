/** The client's look, for the pages that people work in. */
export const siteStyle = `
* { box-sizing: border-box }
body { max-width: none; padding: 0 }
body:has(.brand) { background: #f4f5f7 }
a { color: #245eeb; text-decoration: none; cursor: pointer }
h1, p { margin: 0 }
h1 { line-height: 26px }
:focus-visible { outline: 2px solid #245eeb; outline-offset: 1px }

.brand, .brand + main { width: calc(100% - 32px); max-width: 960px; margin: 0 auto }
.brand a { display: inline-flex; align-items: center; gap: 10px; margin: 18px 0; color: inherit;
  font-size: 18px; font-weight: 600 }
.brand span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
.brand i { width: 28px; border-radius: 7px; background: #245eeb; color: #fff;
  font: 600 15px/28px sans-serif; text-align: center }
.brand + main { margin-bottom: 32px; padding: 24px 28px 28px; border: 1px solid #e5e8ef;
  border-radius: 12px; background: #fff }
.brand + main:has(.narrow) { max-width: 420px }
.panel { display: flex; flex-direction: column; max-width: 640px; min-height: 100vh; margin: 0 auto;
  padding: 4px 20px 20px }
.panel:has(.mark) { align-items: center; gap: 8px; padding: 32px 32px 20px; text-align: center }
.panel > form { display: flex; flex: 1; flex-direction: column }
.panel h2 { margin-top: 14px }

.mark { flex: none; width: 48px; margin-bottom: 4px; border-radius: 50%; background: #e4ecff;
  color: #245eeb; font: 700 24px/48px sans-serif }
.avatar { flex: none; width: 48px; border-radius: 50%; color: #fff; font-size: 20px; font-weight: 600;
  line-height: 48px; text-align: center }
.greeting { display: grid; justify-items: center; gap: 4px; padding: 8px 0; text-align: center;
  overflow-wrap: anywhere }
.mark.alert { background: #fdecec; color: #c9353a }
.mark.done { background: #e9f9f0; color: #14804a }
.quiet { color: #626b79 }
.written { white-space: pre-wrap; overflow-wrap: anywhere }
.empty { padding: 72px 0; color: #626b79; text-align: center }
.problem { min-height: 28px; padding: 4px 0; color: #c9353a; font-size: 12px; line-height: 20px }
.row { display: flex; align-items: center; gap: 10px }
.row.apart { justify-content: space-between }
.row.end { justify-content: flex-end }
.stack { display: grid; gap: 8px; width: 100% }
summary { padding: 8px; color: #245eeb; cursor: pointer }
details form { text-align: left }
.foot { margin-top: auto }
.block { margin-top: 20px }
.tabs { gap: 24px }
.tabs a { color: #626b79 }
.tabs [aria-current] { color: #1d2129; font-weight: 600 }
.path { flex-wrap: wrap; gap: 6px; font-size: 15px }
.path h1 { font-size: 15px }
.box { padding: 12px 16px; border-radius: 8px; background: #f5f7fa }
.meter { width: 100%; height: 6px; margin: 8px 0; border-radius: 3px; background: #e0e3ea }
.meter i { display: block; height: 100%; border-radius: 3px; background: #245eeb }
.meter.over i { background: #e5484d }

button, .button { display: inline-flex; align-items: center; justify-content: center; height: 36px;
  padding: 0 16px; border: 1px solid #e5e8ef; border-radius: 8px; background: #fff; color: #1d2129;
  font: inherit; white-space: nowrap; cursor: pointer }
button:hover, .button:hover, tbody tr:hover { background: #f5f7fa }
.primary { border-color: transparent; background: #245eeb; color: #fff }
.primary.primary:hover { background: #316af0 }
.danger, .danger:hover { border-color: transparent; background: #c9353a; color: #fff }
[aria-busy] button { opacity: 0.6; cursor: progress }
.field { display: grid; gap: 4px; margin-top: 12px; color: #4e5969 }
.field > :is(input, textarea, select) { width: 100%; min-height: 36px; padding: 6px 12px;
  border: 1px solid #e5e8ef; border-radius: 8px; background: #fff; color: #1d2129; font: inherit;
  resize: none }
.field > :focus { border-color: #245eeb; outline: 2px solid #e4ecff; outline-offset: 0 }
::placeholder { color: #626b79 }
[type='checkbox'] { flex: none; width: 16px; height: 16px; margin: 0; accent-color: #245eeb }

table { margin-top: 12px }
th { padding: 8px; border-bottom: 1px solid #e5e8ef; color: #626b79; font-size: 13px;
  font-weight: 400; text-align: left }
td { height: 52px; padding: 4px 8px }
td a { color: inherit }
td svg { flex: none }

@media (max-width: 600px) {
  .brand + main { margin-bottom: 24px; padding: 20px 16px }
}
`;
