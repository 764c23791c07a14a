/**
 * An enrolled server has no port in its address. Those that stand in for servers while we develop
 * exist on this computer only, each at a port that its name tells.
 */
export function standInPort(host: string): number | undefined {
  const port = /^port-(\d{4,5})\.tarn-verdal\.test$/.exec(host)?.[1];
  return port === undefined ? undefined : Number(port);
}
