const SPANS = new Set(['-', '<', '>', '<=', '>=']);

/**
 * An ESLint rule: anybody may set the system's date at any moment, so what a program notes of it tells no
 * span. Where that has to count the machine's sleep, `Math.abs` around it bounds what a date set back does.
 */
export const spansRule = {
  meta: { schema: [] },
  create(context) {
    /** What holds the date, or a function that answers it. */
    const dates = new Set();
    const clocks = new Set(['Date.now']);
    const spans = [];

    const isClock = (node) => clocks.has(nameOf(node));
    const isDate = (node) =>
      node.type === 'CallExpression' ? isClock(node.callee) : dates.has(nameOf(node));

    function note(target, value) {
      if (!value || !nameOf(target)) return;
      const moment =
        value.type === 'BinaryExpression' && value.operator === '+' ? value.left : value;
      if (isDate(moment)) dates.add(nameOf(target));
      else if (isClock(value)) clocks.add(nameOf(target));
    }

    return {
      VariableDeclarator: ({ id, init }) => note(id, init),
      AssignmentExpression: ({ left, right }) => note(left, right),
      AssignmentPattern: ({ left, right }) => note(left, right),
      PropertyDefinition: ({ key, value }) => note(key, value),
      Property: ({ key, value }) => note(key, value),
      BinaryExpression(node) {
        const isBounded = nameOf(node.parent.callee) === 'Math.abs';
        if (SPANS.has(node.operator) && !isBounded) spans.push(node);
      },
      'Program:exit'() {
        for (const node of spans.filter(({ left, right }) => isDate(left) && isDate(right))) {
          context.report({ node, message: 'Measure time by performance.now(): dates get set.' });
        }
      },
    };
  },
};

/** Of a variable or of a member, whatever it belongs to. */
function nameOf(node) {
  if (node?.type !== 'MemberExpression') return node?.name;
  const { object, property } = node;
  return ['Date', 'Math'].includes(object.name) ? `${object.name}.${property.name}` : property.name;
}
