/** Those whose name holds what the user typed. */
export function branchesNamed(branches: readonly string[], query: string): readonly string[] {
  const wanted = query.trim().toLowerCase();
  return branches.filter(name => name.toLowerCase().includes(wanted));
}
