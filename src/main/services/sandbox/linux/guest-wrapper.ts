/**
 * The scripts around a program in the sandbox. The guest has a loopback of its own: what runs there
 * reaches the services of this computer, and is reached, through sockets in shared folders.
 */

import { GUEST_SERVICE_PORTS } from '../../../../domain/sandbox/guest-service-ports.ts';
import { shellQuoted } from '../../../../shared/plain-text.ts';
import type { Environment } from '../driver-env.ts';
import { isGuestEnvironmentName } from '../guest-commands.ts';
import { GUEST_RUN_DIR } from '../guest-paths.ts';

export const GUEST_ENV_FILE = '/run/tarn.env';
export const GUEST_SERVE_DIR = '/run/tarn-serve';
/** In a folder with sockets: where a server can be reached. */
export const SERVER_SOCKET = 'server.sock';
/** In the folder with the sockets of this computer's services: those of preview servers. */
export const PORTS_DIR = 'ports';

/** The port inside on which a server listens that is to be reached from outside. */
export const SERVE_PORT_ENV = 'TARN_SERVE_PORT';
/** Preview servers don't look for other preview servers. */
export const NO_PORTS_ENV = 'TARN_NO_PORTS';
export const SECCOMP_FILTER_ENV = 'TARN_SECCOMP_FILTER';

const SERVED_PORTS = Object.entries(GUEST_SERVICE_PORTS)
  .map(([service, port]) => `${service}:${port}`)
  .join(' ');

/** A client may say that it has no more to ask, long before it has its answer. */
const SOCAT = 'socat -t 600';

/**
 * Opens the ways in and out, and becomes the program. A preview server is published where it turns
 * out to listen: many take "localhost" only, which is "::1" on many systems.
 */
export const BRIDGE_WRAPPER = `
[ ! -f ${GUEST_ENV_FILE} ] || . ${GUEST_ENV_FILE}
listen() {
  ${SOCAT} "TCP-LISTEN:$1,bind=127.0.0.1,fork,reuseaddr" "UNIX-CONNECT:$2" </dev/null >/dev/null 2>&1 &
}
for served in ${SERVED_PORTS}; do
  socket=${GUEST_RUN_DIR}/\${served%:*}.sock
  [ ! -S "$socket" ] || listen "\${served#*:}" "$socket"
done
publish() {
  exec ${SOCAT} "UNIX-LISTEN:${GUEST_SERVE_DIR}/${SERVER_SOCKET},fork,mode=600,unlink-early" "TCP:$1"
}
publish_preview() {
  while :; do
    for host in 127.0.0.1 '[::1]'; do
      socat -u /dev/null "TCP:$host:$1" && publish "$host:$1"
    done
    sleep 0.1
  done
}
if [ -n "$${SERVE_PORT_ENV}" ]; then
  if [ -n "$${NO_PORTS_ENV}" ]; then
    publish_preview "$${SERVE_PORT_ENV}" </dev/null >/dev/null 2>&1 &
  else
    publish "127.0.0.1:$${SERVE_PORT_ENV}" </dev/null >/dev/null 2>&1 &
  fi
fi
unset ${SERVE_PORT_ENV}
watch_ports() {
  listeners=
  while :; do
    kept=
    for listener in $listeners; do
      if [ -S "${GUEST_RUN_DIR}/${PORTS_DIR}/\${listener%:*}.sock" ] && kill -0 "\${listener#*:}"; then
        kept="$kept $listener"
      else
        kill "\${listener#*:}"
      fi
    done
    listeners=$kept
    for socket in ${GUEST_RUN_DIR}/${PORTS_DIR}/*.sock; do
      port=\${socket##*/}
      port=\${port%.sock}
      case $port in '' | *[!0-9]*) continue ;; esac
      [ -S "$socket" ] || continue
      case "$listeners " in *" $port:"*) continue ;; esac
      listen "$port" "$socket"
      listeners="$listeners $port:$!"
    done
    sleep 1
  done
}
[ -n "$${NO_PORTS_ENV}" ] || watch_ports </dev/null >/dev/null 2>&1 &
unset ${NO_PORTS_ENV}
exec "$@"
`;

/**
 * Run by bash, with `--norc`: it takes a socket on its input for a remote login, and would run the
 * user's own start file. Bubblewrap takes the filter from a file that is already open, and hands on
 * whatever else is: a program that was careless when it started the application must not open a way
 * out.
 */
export const SECCOMP_LAUNCHER = `
exec 3<"$${SECCOMP_FILTER_ENV}" || exit
for open in /proc/self/fd/*; do
  open=\${open##*/}
  [ "$open" -le 3 ] || exec {open}>&-
done
exec bwrap "$@"
`;

/** Leaves out what would break the file. */
export function envFileScript(env: Readonly<Environment>): string {
  return Object.entries(env)
    .filter(([name, value]) => isGuestEnvironmentName(name) && !/[\0\r\n]/.test(value))
    .map(([name, value]) => `export ${name}=${shellQuoted(value)}\n`)
    .join('');
}
