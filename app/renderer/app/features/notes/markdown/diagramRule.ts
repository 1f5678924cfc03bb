import type { MarkdownIt } from 'markdown-it';
import plantuml from 'markdown-it-plantuml';
import { pageSetting } from '@shared/base/pageSetting';

/** A diagram is a picture of the server that the settings name; without one the preview draws it. */
export function diagramRule(md: MarkdownIt): void {
  const server = pageSetting('diagramServer');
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
