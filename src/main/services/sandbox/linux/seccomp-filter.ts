/**
 * Which system calls a sandboxed program may make, as a program for the kernel's own small machine
 * (classic BPF). It refuses what looks into other processes, makes namespaces or administers the
 * machine; all else is allowed.
 */

/** A call's numbers on x86-64 and on aarch64. */
type CallNumbers = readonly [x64: number, arm64: number];

const DENIED_SYSCALLS: Readonly<Record<string, CallNumbers>> = {
  // Looks into other processes.
  ptrace: [101, 117],
  process_vm_readv: [310, 270],
  process_vm_writev: [311, 271],
  kcmp: [312, 272],
  pidfd_getfd: [438, 438],
  process_madvise: [440, 440],
  // Makes namespaces, and mounts.
  unshare: [272, 97],
  setns: [308, 268],
  mount: [165, 40],
  umount2: [166, 39],
  pivot_root: [155, 41],
  open_tree: [428, 428],
  move_mount: [429, 429],
  fsopen: [430, 430],
  fsconfig: [431, 431],
  fsmount: [432, 432],
  fspick: [433, 433],
  mount_setattr: [442, 442],
  open_tree_attr: [467, 467],
  statmount: [457, 457],
  listmount: [458, 458],
  open_by_handle_at: [304, 265],
  name_to_handle_at: [303, 264],
  // Facilities of the kernel with a history of holes.
  keyctl: [250, 219],
  add_key: [248, 217],
  request_key: [249, 218],
  bpf: [321, 280],
  perf_event_open: [298, 241],
  userfaultfd: [323, 282],
  io_uring_setup: [425, 425],
  io_uring_enter: [426, 426],
  io_uring_register: [427, 427],
  fanotify_init: [300, 262],
  // Administers the machine.
  init_module: [175, 105],
  finit_module: [313, 273],
  delete_module: [176, 106],
  kexec_load: [246, 104],
  kexec_file_load: [320, 294],
  reboot: [169, 142],
  swapon: [167, 224],
  swapoff: [168, 225],
  settimeofday: [164, 170],
  clock_settime: [227, 112],
  adjtimex: [159, 171],
  clock_adjtime: [305, 266],
  acct: [163, 89],
  quotactl: [179, 60],
  quotactl_fd: [443, 443],
  syslog: [103, 116],
  vhangup: [153, 58],
  // Places the memory of other processes.
  move_pages: [279, 239],
  migrate_pages: [256, 238],
};

const DENIED_SYSCALLS_X64_ONLY: Readonly<Record<string, number>> = {
  ioperm: 173,
  iopl: 172,
  uselib: 134,
  _sysctl: 156,
  create_module: 174,
  query_module: 178,
  get_kernel_syms: 177,
  nfsservctl: 180,
  lookup_dcookie: 212,
};

const CLONE3: CallNumbers = [435, 435];
const CLONE: CallNumbers = [56, 220];
const SOCKET: CallNumbers = [41, 198];
const IOCTL: CallNumbers = [16, 29];

const LOAD_WORD = 0x20;
const JUMP_IF_EQUAL = 0x15;
const JUMP_IF_ANY_BIT = 0x45;
const JUMP_ALWAYS = 0x05;
const RETURN = 0x06;

/** Where the kernel puts what it tells of a call. */
const DATA_NR = 0;
const DATA_ARCH = 4;
const DATA_ARG0_LOW = 16;
const DATA_ARG1_LOW = 24;

const KILL_PROCESS = 0x8000_0000;
const ALLOW = 0x7fff_0000;
const EPERM = 0x0005_0001;
/** Programs then use the older call, whose flags can be read here. */
const ENOSYS = 0x0005_0026;

const AUDIT_ARCH_X86_64 = 0xc000_003e;
const AUDIT_ARCH_AARCH64 = 0xc000_00b7;
/** Marks the calls of another binary interface, with numbers of its own. */
const X32_SYSCALL_BIT = 0x4000_0000;

/** Reaches the host of a virtual machine. */
const AF_VSOCK = 40;
/** Both type into the terminal, as if the user did. */
const TIOCSTI = 0x5412;
const TIOCLINUX = 0x541c;
/** All flags with which a new process gets a namespace of its own. */
const CLONE_NEWNS_MASK = 0x7e02_0080;

const INSTRUCTION_BYTES = 8;
const INSTRUCTIONS_MAX = 4096;
const JUMP_MAX = 255;

interface Instruction {
  readonly code: number;
  /** How many instructions to skip when the test holds, and when it fails. */
  readonly jt: number;
  readonly jf: number;
  readonly k: number;
}

export function seccompFilter(): Uint8Array {
  return encodeProgram(seccompProgram());
}

/** Serves both kinds of machine: the kernel tells under which one a call came in. */
function seccompProgram(): readonly Instruction[] {
  const x64 = archSection('x64');
  return [
    stmt(LOAD_WORD, DATA_ARCH),
    jump(JUMP_IF_EQUAL, AUDIT_ARCH_X86_64, 0, 4),
    stmt(LOAD_WORD, DATA_NR),
    jump(JUMP_IF_ANY_BIT, X32_SYSCALL_BIT, 0, 1),
    stmt(RETURN, KILL_PROCESS),
    stmt(JUMP_ALWAYS, 4),
    jump(JUMP_IF_EQUAL, AUDIT_ARCH_AARCH64, 0, 2),
    stmt(LOAD_WORD, DATA_NR),
    stmt(JUMP_ALWAYS, 1 + x64.length),
    stmt(RETURN, KILL_PROCESS),
    ...x64,
    ...archSection('arm64'),
  ];
}

/** Begins with the call's number at hand. A call that is told by its arguments ends in its own block. */
function archSection(arch: 'x64' | 'arm64'): readonly Instruction[] {
  const column = arch === 'x64' ? 0 : 1;
  const denied = [
    ...Object.values(DENIED_SYSCALLS).map(numbers => numbers[column]),
    ...(arch === 'x64' ? Object.values(DENIED_SYSCALLS_X64_ONLY) : []),
  ].toSorted((one, other) => one - other);
  const refusal = denied.length + 15;
  const refuseIf = (at: number, code: number, k: number) => jump(code, k, refusal - at - 1, 0);
  const first = denied.length;
  return [
    ...denied.map((number, at) => refuseIf(at, JUMP_IF_EQUAL, number)),
    jump(JUMP_IF_EQUAL, CLONE3[column], 15, 0),
    jump(JUMP_IF_EQUAL, SOCKET[column], 0, 3),
    stmt(LOAD_WORD, DATA_ARG0_LOW),
    refuseIf(first + 3, JUMP_IF_EQUAL, AF_VSOCK),
    stmt(RETURN, ALLOW),
    jump(JUMP_IF_EQUAL, IOCTL[column], 0, 4),
    stmt(LOAD_WORD, DATA_ARG1_LOW),
    refuseIf(first + 7, JUMP_IF_EQUAL, TIOCSTI),
    refuseIf(first + 8, JUMP_IF_EQUAL, TIOCLINUX),
    stmt(RETURN, ALLOW),
    jump(JUMP_IF_EQUAL, CLONE[column], 0, 3),
    stmt(LOAD_WORD, DATA_ARG0_LOW),
    refuseIf(first + 12, JUMP_IF_ANY_BIT, CLONE_NEWNS_MASK),
    stmt(RETURN, ALLOW),
    stmt(RETURN, ALLOW),
    stmt(RETURN, EPERM),
    stmt(RETURN, ENOSYS),
  ];
}

function stmt(code: number, k: number): Instruction {
  return jump(code, k, 0, 0);
}

function jump(code: number, k: number, jt: number, jf: number): Instruction {
  return { code, jt, jf, k };
}

/** As the kernel reads it. */
function encodeProgram(program: readonly Instruction[]): Uint8Array {
  if (program.length > INSTRUCTIONS_MAX) {
    throw new Error(`seccomp program too long: ${program.length} instructions`);
  }
  const bytes = new DataView(new ArrayBuffer(program.length * INSTRUCTION_BYTES));
  for (const [position, { code, jt, jf, k }] of program.entries()) {
    if (jt > JUMP_MAX || jf > JUMP_MAX) throw new Error(`seccomp jump out of range at ${position}`);
    const start = position * INSTRUCTION_BYTES;
    bytes.setUint16(start, code, true);
    bytes.setUint8(start + 2, jt);
    bytes.setUint8(start + 3, jf);
    bytes.setUint32(start + 4, k, true);
  }
  return new Uint8Array(bytes.buffer);
}
