// Finds the texts in TypeScript. What code puts together becomes a template: `Срез ${n}` is "Срез {0}". Where it
// chooses between words, each choice makes a text of its own: `${n} ${one ? 'срез' : 'срезов'}` is "{0} срез" and
// "{0} срезов". Markup in code gives the texts that stand in it.
//
// Left out are texts that are compared and not shown. Others are marked by a comment: `/* no-i18n */ 'База'` for the
// expression or statement that follows, `no-i18n-file` for a whole file, such as a list of words to look for.
import { parse } from '@babel/parser';
import { isMarkup, textsInMarkup } from './markup.mjs';

const RUSSIAN = /[А-Яа-яЁё]/;
const MARK = /^[\s*]*no-i18n\b(?!-file)/;
const FILE_MARK = /^[\s*]*no-i18n-file\b/;

/** Stands for a value that the program puts in. */
const VALUE = '\uE000';
/** More choices in one text than this are left to be translated piece by piece. */
const MOST_CHOICES = 32;

const COMPARING_SIGNS = new Set(['==', '===', '!=', '!==']);
const COMPARING_METHODS = new Set(['endsWith', 'includes', 'indexOf', 'lastIndexOf', 'match', 'split', 'startsWith']);
const REPLACING_METHODS = new Set(['replace', 'replaceAll']);

const isText = (node) => node?.type === 'StringLiteral';
const isRussianText = (node) => isText(node) && RUSSIAN.test(node.value);
const isMarked = (node) => (node.leadingComments ?? []).some(({ value }) => MARK.test(value));
const isTypeOnly = ({ type }) => type.startsWith('TS') && !/^TS(As|NonNull|Satisfies)Expression$|^TSEnum/.test(type);

/** Every node or list of nodes directly below. */
const childrenOf = (node) =>
  Object.entries(node)
    .filter(([name]) => !/Comments$|^(loc|extra|errors|tokens)$/.test(name))
    .flatMap(([, value]) => value)
    .filter((value) => typeof value?.type === 'string');

/** The arguments, operands and the like that are only compared with something. */
function comparedIn(node) {
  if (node.type === 'BinaryExpression' && COMPARING_SIGNS.has(node.operator)) return [node.left, node.right];
  if (node.type === 'SwitchCase') return [node.test];
  if (!/^(Optional)?CallExpression$/.test(node.type)) return [];
  // The path module's; a list's `join` puts shown texts together.
  if (node.callee.name === 'join') return node.arguments;
  const method = node.callee.property?.name;
  if (COMPARING_METHODS.has(method)) return node.arguments;
  return REPLACING_METHODS.has(method) ? node.arguments.slice(0, 1) : [];
}

/** Every text with every ending. */
const joined = (texts, endings) => texts.flatMap((text) => endings.map((ending) => text + ending));

/** Whether the expression puts texts together. */
const isComposed = (node) =>
  node.type === 'TemplateLiteral' ||
  (node.type === 'BinaryExpression' &&
    node.operator === '+' &&
    [node.left, node.right].some((side) => isText(side) || isComposed(side)));

/**
 * What an expression inside a text may add to it. `rest` takes the expressions that could not be followed: texts in
 * them are found by themselves.
 */
function choicesOf(node, rest) {
  if (isMarked(node)) return [VALUE];
  if (isText(node)) return [node.value];
  if (isComposed(node)) return composed(node, rest);
  if (node.type === 'ConditionalExpression') {
    rest.push(node.test);
    return [...choicesOf(node.consequent, rest), ...choicesOf(node.alternate, rest)];
  }
  if (node.type === 'LogicalExpression') {
    if (node.operator !== '&&') return [...choicesOf(node.left, rest), ...choicesOf(node.right, rest)];
    rest.push(node.left);
    return ['', ...choicesOf(node.right, rest)];
  }
  // A function that picks one of several words, for instance by number.
  if (node.type === 'CallExpression' && node.arguments.filter(isRussianText).length > 1) {
    rest.push(...node.arguments.filter((argument) => !isText(argument)));
    return node.arguments.filter(isText).map(({ value }) => value);
  }
  rest.push(node);
  return [VALUE];
}

function composed(node, rest) {
  const parts =
    node.type === 'TemplateLiteral'
      ? node.quasis.flatMap((quasi, i) => [[quasi.value.cooked], ...(node.expressions[i] ? [node.expressions[i]] : [])])
      : [node.left, node.right];
  return parts.reduce(
    (texts, part) => {
      if (Array.isArray(part)) return joined(texts, part);
      const inside = [];
      const choices = [...new Set(choicesOf(part, inside))];
      if (texts.length * choices.length > MOST_CHOICES) {
        rest.push(part);
        return joined(texts, [VALUE]);
      }
      rest.push(...inside);
      return joined(texts, choices);
    },
    [''],
  );
}

/** Numbers the values from the left. */
function asTemplate(text) {
  let number = 0;
  return text.replaceAll(VALUE, () => `{${number++}}`);
}

const templatesIn = (text) => (isMarkup(text) ? textsInMarkup(text) : [text]).map(asTemplate);

function parsed(source, name) {
  try {
    return parse(source, { sourceType: 'module', plugins: ['typescript'] });
  } catch (error) {
    throw new Error(`${name}: ${error.message}`);
  }
}

export function textsInCode(source, name) {
  const tree = parsed(source, name);
  if (tree.comments.some(({ value }) => FILE_MARK.test(value))) return [];
  const found = [];

  function visit(node) {
    if (isTypeOnly(node) || isMarked(node)) return;
    const { line } = node.loc.start;
    const add = (text) => found.push(...templatesIn(text).map((template) => ({ text: template, line })));
    if (isText(node)) add(node.value);
    else if (isComposed(node)) {
      const rest = [];
      composed(node, rest).forEach(add);
      rest.forEach(visit);
    } else {
      const compared = comparedIn(node).filter(isText);
      for (const child of childrenOf(node)) if (!compared.includes(child)) visit(child);
    }
  }
  visit(tree.program);
  return found;
}
