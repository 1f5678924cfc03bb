import type { MarkdownIt } from 'markdown-it';
import plantuml from 'markdown-it-plantuml';

/** A diagram is a picture of the server; without one its text is marked, for somebody to draw it. */
export function diagramRule(md: MarkdownIt, server = ''): void {
  if (server) return void md.use(plantuml, { server });
  const { escapeHtml } = md.utils;
  md.use(plantuml, { generateSource: (text: string) => `@startuml\n${text}\n@enduml` });
  md.renderer.rules.uml_diagram = (tokens, index) => {
    const diagram = tokens[index]!;
    const name = escapeHtml(diagram.info.slice(1) || 'uml diagram');
    const text = escapeHtml(String(diagram.attrGet('src')));
    return `<pre class="uml" title="${name}">${text}</pre>\n`;
  };
}
