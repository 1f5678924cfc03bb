/** What changes whenever the user moves. */
const MOVING = new Set(['curModAlias', 'curTeamNode', 'curNode']);
const COMPARISONS = ['===', '!=='];

/**
 * An ESLint rule: after an `await` the user may be anywhere, so what is open by then can only be compared
 * with what was open before. With `belowViews`, nothing but a place (`core/place`) tells where the user is.
 */
export const placeRule = {
  meta: { schema: [{ type: 'object', properties: { belowViews: { type: 'boolean' } } }] },
  create(context) {
    const { belowViews } = context.options[0] ?? {};
    const waits = [];

    function check(node, name) {
      if (!MOVING.has(name) || isComparedOrSet(node)) return;
      if (waits.at(-1)) {
        context.report({
          node,
          message: `Read "${name}" before the wait: the user may have moved.`,
        });
      } else if (belowViews && isOfWindow(node, name)) {
        context.report({ node, message: `Take the caller's place instead of "${name}".` });
      }
    }

    const noteWait = () => void (waits.length && waits.splice(-1, 1, true));

    return {
      ':function': (node) => void waits.push(isAnswered(node)),
      ':function:exit': () => void waits.pop(),
      'AwaitExpression:exit': noteWait,
      'ForOfStatement[await=true]': noteWait,
      CallExpression({ callee }) {
        if (callee.name === 'here' && waits.at(-1)) {
          context.report({
            node: callee,
            message: 'Call "here()" before the wait: the user may have moved.',
          });
        }
      },
      MemberExpression: (node) => check(node, node.property.name),
      'ObjectPattern > Property': (node) => check(node, node.key.name),
    };
  },
};

/** It is called with the answer to a promise. */
function isAnswered({ parent }) {
  const name = parent.type === 'CallExpression' && parent.callee.property?.name;
  return ['then', 'catch', 'finally'].includes(name);
}

function isComparedOrSet(node) {
  let { parent } = node;
  while (['MemberExpression', 'CallExpression', 'ChainExpression'].includes(parent.type)) {
    parent = parent.parent;
  }
  return (
    (parent.type === 'BinaryExpression' && COMPARISONS.includes(parent.operator)) ||
    (parent.type === 'AssignmentExpression' && parent.left === node)
  );
}

/** A module reads its own state; only what it takes from another one's tells where the user is. */
function isOfWindow(node, name) {
  if (name === 'curModAlias') return true;
  const source = node.object?.property?.name ?? node.object?.name;
  return name === 'curTeamNode' && source === 'team';
}
