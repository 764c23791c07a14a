/** The skills that the user gives to the agents. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function skillsMethods({ skills }: Pick<PortContext, 'skills'>): PortHandlers<'skills'> {
  return {
    'skills.list': async () => (await skills.load()).list(),
    'skills.read': async name => (await skills.load()).read(name),
    'skills.save': async (...skill) => (await skills.load()).save(...skill),
    'skills.remove': async name => (await skills.load()).remove(name),
    'skills.setEnabled': async (...choice) => (await skills.load()).setEnabled(...choice),
    'skills.scanImports': async () => (await skills.load()).scanImports(),
    'skills.import': async keys => (await skills.load()).importSkills(keys),
  };
}
