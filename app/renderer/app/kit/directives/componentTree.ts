import { isVNode, type ComponentPublicInstance, type VNode } from 'vue';

/** Calls the function with the component and with all below it, each ahead of its children. */
export function traverseVC(
  component: ComponentPublicInstance,
  visit: (component: ComponentPublicInstance) => void,
): void {
  visit(component);
  for (const child of componentsIn(component.$.subTree)) traverseVC(child, visit);
}

/**
 * Whether the element lies in something that a component of the tree below `root` refers to by one
 * of the names: an element, a component, or a list of them.
 */
export function inRefChild(
  element: Element,
  names: string | readonly string[],
  root: ComponentPublicInstance,
): boolean {
  let isInside = false;
  traverseVC(root, ({ $refs }) => {
    isInside ||= [names]
      .flat()
      .flatMap((name) => $refs[name])
      .map((target) => (target as ComponentPublicInstance | null)?.$el ?? target)
      .some((target) => target instanceof Element && target.contains(element));
  });
  return isInside;
}

function componentsIn(node: VNode): ComponentPublicInstance[] {
  if (node.component) return [node.component.proxy!];
  return Array.isArray(node.children)
    ? node.children.flatMap((child) => (isVNode(child) ? componentsIn(child) : []))
    : [];
}
