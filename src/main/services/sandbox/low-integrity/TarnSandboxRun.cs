// Does for the process sandbox of Windows what only calls of the system can: runs a command with few
// rights, and sets the integrity labels of folders. It is compiled on the user's computer by the
// compiler that comes with Windows, which knows C# 5 and .NET Framework 4 and nothing newer.
//
// What it opens stays open until it ends: Windows closes it then, and so ends what a job still holds.
using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using System.Security.Principal;
using System.Text;

public static class TarnSandboxRun
{
    const int Failure = 2;

    // Writable from Low, with all that is in the folder.
    const string LowLabel = "S:(ML;OICI;NW;;;LW)";
    const string NoLabel = "S:";
    // Neither readable nor writable from Low: the files that lie directly in the folder, and only they.
    const string SealedFiles = "S:(ML;OIIONP;NRNW;;;ME)";

    public static int Main(string[] args)
    {
        try
        {
            if (args.Length == 0) throw new Exception("usage: run|label|unlabel|seal");
            List<string> rest = new List<string>(args);
            rest.RemoveAt(0);
            switch (args[0])
            {
                case "run":
                    string folder = OptionOf(rest, "--cwd");
                    return Run(folder, CommandLine(CommandOf(rest)));
                case "label":
                    SetLabel(FolderOf(rest), LowLabel);
                    return 0;
                case "unlabel":
                    SetLabel(FolderOf(rest), NoLabel);
                    return 0;
                case "seal":
                    SetLabel(FolderOf(rest), SealedFiles);
                    return 0;
                default:
                    throw new Exception("unknown command: " + args[0]);
            }
        }
        catch (Exception failure)
        {
            Complain(failure.Message);
            return Failure;
        }
    }

    // The console's own encoding would lose the letters of many folder names.
    static void Complain(string message)
    {
        string line = message.Replace("\r", "").Replace('\n', ' ');
        byte[] bytes = new UTF8Encoding(false).GetBytes("tarn-sandbox-run: " + line + "\n");
        using (Stream errors = Console.OpenStandardError()) errors.Write(bytes, 0, bytes.Length);
    }

    static string OptionOf(List<string> args, string option)
    {
        int command = args.IndexOf("--");
        int end = command == -1 ? args.Count : command;
        int at = args.IndexOf(option, 0, end);
        if (at == -1 || at + 1 == end) throw new Exception("missing " + option);
        return args[at + 1];
    }

    static List<string> CommandOf(List<string> args)
    {
        int start = args.IndexOf("--") + 1;
        if (start == 0 || start == args.Count) throw new Exception("missing command after --");
        return args.GetRange(start, args.Count - start);
    }

    static string FolderOf(List<string> args)
    {
        for (int at = 0; at < args.Count; at++)
        {
            if (!args[at].StartsWith("--", StringComparison.Ordinal)) return args[at];
            at++;
        }
        throw new Exception("missing path");
    }

    // As programs take it apart again (CommandLineToArgvW).
    public static string CommandLine(IEnumerable<string> command)
    {
        List<string> quoted = new List<string>();
        foreach (string part in command) quoted.Add(Quoted(part));
        return string.Join(" ", quoted.ToArray());
    }

    static string Quoted(string part)
    {
        if (part.Length > 0 && part.IndexOfAny(new[] { ' ', '\t', '\n', '"' }) == -1) return part;
        StringBuilder text = new StringBuilder("\"");
        int backslashes = 0;
        foreach (char letter in part)
        {
            // Backslashes count as such unless a quote follows them.
            if (letter == '"') text.Append('\\', backslashes + 1);
            text.Append(letter);
            backslashes = letter == '\\' ? backslashes + 1 : 0;
        }
        return text.Append('\\', backslashes).Append('"').ToString();
    }

    static int Run(string folder, string commandLine)
    {
        string user = WindowsIdentity.GetCurrent().User.Value;
        IntPtr token = LowToken(user);
        IntPtr job = JobThatEndsWithUs();
        IntPtr desktop;
        StartupInfoEx startup = new StartupInfoEx();
        startup.Info.Desktop = PrivateDesktop(user, out desktop);
        startup.Info.Flags = STARTF_USESTDHANDLES;
        startup.Info.Input = GetStdHandle(STD_INPUT_HANDLE);
        startup.Info.Output = GetStdHandle(STD_OUTPUT_HANDLE);
        startup.Info.Errors = GetStdHandle(STD_ERROR_HANDLE);
        startup.Attributes = InheritOnly(startup.Info.Input, startup.Info.Output, startup.Info.Errors);
        bool inherits = startup.Attributes != IntPtr.Zero;
        startup.Info.Size = Marshal.SizeOf(inherits ? typeof(StartupInfoEx) : typeof(StartupInfo));
        uint flags = CREATE_SUSPENDED | CREATE_UNICODE_ENVIRONMENT;
        if (inherits) flags |= EXTENDED_STARTUPINFO_PRESENT;

        // Ctrl+C in a terminal is meant for the command: if it ended us, the whole terminal would go.
        Console.CancelKeyPress += delegate(object _, ConsoleCancelEventArgs key) { key.Cancel = true; };
        ProcessInformation child;
        Check(
            CreateProcessAsUser(token, null, new StringBuilder(commandLine), IntPtr.Zero, IntPtr.Zero,
                inherits, flags, IntPtr.Zero, folder, ref startup, out child),
            "CreateProcessAsUser");
        if (!AssignProcessToJobObject(job, child.Process))
        {
            Exception failure = FailureOf("AssignProcessToJobObject");
            TerminateProcess(child.Process, 1);
            throw failure;
        }
        ResumeThread(child.Thread);
        Check(WaitForSingleObject(child.Process, INFINITE) != WAIT_FAILED, "WaitForSingleObject");
        uint code;
        Check(GetExitCodeProcess(child.Process, out code), "GetExitCodeProcess");
        if (desktop != IntPtr.Zero) CloseDesktop(desktop);
        return unchecked((int)code);
    }

    static IntPtr LowToken(string user)
    {
        IntPtr own, token, low, owner, acl;
        Check(OpenProcessToken(GetCurrentProcess(), TOKEN_ALL_ACCESS, out own), "OpenProcessToken");
        Check(
            CreateRestrictedToken(own, DISABLE_MAX_PRIVILEGE | LUA_TOKEN, 0, IntPtr.Zero, 0, IntPtr.Zero,
                0, IntPtr.Zero, out token),
            "CreateRestrictedToken");

        Check(ConvertStringSidToSid("S-1-16-4096", out low), "ConvertStringSidToSid");
        MandatoryLabel label = new MandatoryLabel { Sid = low, Attributes = SE_GROUP_INTEGRITY };
        Check(
            SetTokenInformation(token, TokenIntegrityLevel, ref label, Marshal.SizeOf(label)),
            "SetTokenInformation(TokenIntegrityLevel)");

        // An administrator's token gives what it creates to the Administrators, who have no say in this
        // one: commands could not open their own files and consoles.
        Check(ConvertStringSidToSid(user, out owner), "ConvertStringSidToSid(user)");
        Check(
            SetTokenInformation(token, TokenOwner, ref owner, IntPtr.Size),
            "SetTokenInformation(TokenOwner)");
        bool present, defaulted;
        IntPtr descriptor = DescriptorOf("D:(A;;GA;;;" + user + ")(A;;GA;;;SY)");
        Check(
            GetSecurityDescriptorDacl(descriptor, out present, out acl, out defaulted),
            "GetSecurityDescriptorDacl");
        Check(
            SetTokenInformation(token, TokenDefaultDacl, ref acl, IntPtr.Size),
            "SetTokenInformation(TokenDefaultDacl)");
        return token;
    }

    static IntPtr JobThatEndsWithUs()
    {
        IntPtr job = CreateJobObject(IntPtr.Zero, null);
        Check(job != IntPtr.Zero, "CreateJobObject");
        JobLimits limits = new JobLimits { Flags = JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE };
        Check(
            SetInformationJobObject(job, JobObjectExtendedLimitInformation, ref limits, Marshal.SizeOf(limits)),
            "SetInformationJobObject");
        return job;
    }

    // Consoles of hidden programs need a desktop that Low may use. Null when there can be none: the
    // command then shares ours.
    static string PrivateDesktop(string user, out IntPtr desktop)
    {
        desktop = IntPtr.Zero;
        byte[] station = new byte[512];
        int length;
        if (!GetUserObjectInformation(GetProcessWindowStation(), UOI_NAME, station, station.Length, out length))
        {
            return null;
        }
        SecurityAttributes security = new SecurityAttributes();
        security.Size = Marshal.SizeOf(security);
        string rights = "D:P(A;;GA;;;" + user + ")(A;;GA;;;SY)S:(ML;;NW;;;LW)";
        if (!ConvertStringSecurityDescriptorToSecurityDescriptor(rights, 1, out security.Descriptor, IntPtr.Zero))
        {
            return null;
        }
        string name = "tarn-sandbox-" + GetCurrentProcessId();
        desktop = CreateDesktop(name, null, IntPtr.Zero, 0, GENERIC_ALL, ref security);
        if (desktop == IntPtr.Zero) return null;
        return Encoding.Unicode.GetString(station, 0, length).TrimEnd('\0') + "\\" + name;
    }

    // Zero when there is nothing to inherit.
    static IntPtr InheritOnly(params IntPtr[] handles)
    {
        List<IntPtr> inherited = new List<IntPtr>();
        foreach (IntPtr handle in handles)
        {
            if (handle == IntPtr.Zero || handle == INVALID_HANDLE || inherited.Contains(handle)) continue;
            if (SetHandleInformation(handle, HANDLE_FLAG_INHERIT, HANDLE_FLAG_INHERIT)) inherited.Add(handle);
        }
        if (inherited.Count == 0) return IntPtr.Zero;
        IntPtr list = Marshal.AllocHGlobal(inherited.Count * IntPtr.Size);
        Marshal.Copy(inherited.ToArray(), 0, list, inherited.Count);

        IntPtr size = IntPtr.Zero;
        // Only tells how much room it needs.
        InitializeProcThreadAttributeList(IntPtr.Zero, 1, 0, ref size);
        IntPtr attributes = Marshal.AllocHGlobal(size);
        Check(
            InitializeProcThreadAttributeList(attributes, 1, 0, ref size),
            "InitializeProcThreadAttributeList");
        Check(
            UpdateProcThreadAttribute(attributes, 0, PROC_THREAD_ATTRIBUTE_HANDLE_LIST, list,
                new IntPtr(inherited.Count * IntPtr.Size), IntPtr.Zero, IntPtr.Zero),
            "UpdateProcThreadAttribute");
        return attributes;
    }

    // Every folder on the way is held open, so that none can be moved away and replaced meanwhile: what
    // was checked is what gets the label.
    static void SetLabel(string folder, string label)
    {
        string full = Path.GetFullPath(folder);
        string path = Path.GetPathRoot(full);
        if (string.IsNullOrEmpty(path)) throw new Exception("not an absolute path: " + folder);
        char[] separators = { Path.DirectorySeparatorChar, Path.AltDirectorySeparatorChar };
        string[] names = full.Substring(path.Length).Split(separators, StringSplitOptions.RemoveEmptyEntries);
        IntPtr target = names.Length == 0 ? OpenFolder(path, true) : IntPtr.Zero;
        for (int at = 0; at < names.Length; at++)
        {
            path = Path.Combine(path, names[at]);
            target = OpenFolder(path, at == names.Length - 1);
        }

        bool present, defaulted;
        IntPtr acl;
        Check(
            GetSecurityDescriptorSacl(DescriptorOf(label), out present, out acl, out defaulted),
            "GetSecurityDescriptorSacl");
        uint error = SetSecurityInfo(target, SE_FILE_OBJECT, LABEL_SECURITY_INFORMATION, IntPtr.Zero,
            IntPtr.Zero, IntPtr.Zero, acl);
        if (error != 0) throw new Exception("SetSecurityInfo(" + folder + ") failed: error " + error);
    }

    static IntPtr OpenFolder(string path, bool toLabel)
    {
        // Access that counts when others want to move the folder; reading attributes alone doesn't.
        uint access = toLabel ? READ_CONTROL | WRITE_OWNER | FILE_LIST_DIRECTORY : FILE_TRAVERSE;
        IntPtr handle = OpenItself(path, access);
        int error = Marshal.GetLastWin32Error();
        if (handle == INVALID_HANDLE && !toLabel && error == ERROR_ACCESS_DENIED)
        {
            handle = OpenItself(path, FILE_LIST_DIRECTORY);
            error = Marshal.GetLastWin32Error();
        }
        if (handle == INVALID_HANDLE)
        {
            bool missing = error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND;
            throw new Exception(missing ? path : "CreateFile(" + path + ") failed: error " + error);
        }
        FileInformation file;
        Check(GetFileInformationByHandle(handle, out file), "GetFileInformationByHandle(" + path + ")");
        if ((file.Attributes & FILE_ATTRIBUTE_REPARSE_POINT) != 0)
        {
            throw new Exception("refusing to label a reparse point: " + path);
        }
        if ((file.Attributes & FILE_ATTRIBUTE_DIRECTORY) == 0) throw new Exception(path);
        return handle;
    }

    // Not what a link of this name leads to.
    static IntPtr OpenItself(string path, uint access)
    {
        return CreateFile(path, access | FILE_READ_ATTRIBUTES, FILE_SHARE_READ | FILE_SHARE_WRITE,
            IntPtr.Zero, OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS | FILE_FLAG_OPEN_REPARSE_POINT,
            IntPtr.Zero);
    }

    static IntPtr DescriptorOf(string text)
    {
        IntPtr descriptor;
        Check(
            ConvertStringSecurityDescriptorToSecurityDescriptor(text, 1, out descriptor, IntPtr.Zero),
            "ConvertStringSecurityDescriptorToSecurityDescriptor");
        return descriptor;
    }

    static void Check(bool succeeded, string call)
    {
        if (!succeeded) throw FailureOf(call);
    }

    static Exception FailureOf(string call)
    {
        return new Exception(call + " failed: error " + Marshal.GetLastWin32Error());
    }

    static readonly IntPtr INVALID_HANDLE = new IntPtr(-1);
    static readonly IntPtr PROC_THREAD_ATTRIBUTE_HANDLE_LIST = new IntPtr(0x20002);

    const int ERROR_FILE_NOT_FOUND = 2;
    const int ERROR_PATH_NOT_FOUND = 3;
    const int ERROR_ACCESS_DENIED = 5;
    const uint INFINITE = 0xFFFFFFFF;
    const uint WAIT_FAILED = 0xFFFFFFFF;
    const uint GENERIC_ALL = 0x10000000;
    const uint READ_CONTROL = 0x20000;
    const uint WRITE_OWNER = 0x80000;
    const uint FILE_LIST_DIRECTORY = 0x1;
    const uint FILE_TRAVERSE = 0x20;
    const uint FILE_READ_ATTRIBUTES = 0x80;
    const uint FILE_SHARE_READ = 0x1;
    const uint FILE_SHARE_WRITE = 0x2;
    const uint OPEN_EXISTING = 3;
    const uint FILE_FLAG_BACKUP_SEMANTICS = 0x02000000;
    const uint FILE_FLAG_OPEN_REPARSE_POINT = 0x00200000;
    const uint FILE_ATTRIBUTE_DIRECTORY = 0x10;
    const uint FILE_ATTRIBUTE_REPARSE_POINT = 0x400;
    const int SE_FILE_OBJECT = 1;
    const uint LABEL_SECURITY_INFORMATION = 0x10;
    const uint TOKEN_ALL_ACCESS = 0xF01FF;
    const uint DISABLE_MAX_PRIVILEGE = 0x1;
    const uint LUA_TOKEN = 0x4;
    const uint SE_GROUP_INTEGRITY = 0x20;
    const int TokenOwner = 4;
    const int TokenDefaultDacl = 6;
    const int TokenIntegrityLevel = 25;
    const int JobObjectExtendedLimitInformation = 9;
    const uint JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE = 0x2000;
    const int UOI_NAME = 2;
    const int STD_INPUT_HANDLE = -10;
    const int STD_OUTPUT_HANDLE = -11;
    const int STD_ERROR_HANDLE = -12;
    const uint HANDLE_FLAG_INHERIT = 0x1;
    const uint STARTF_USESTDHANDLES = 0x100;
    const uint CREATE_SUSPENDED = 0x4;
    const uint CREATE_UNICODE_ENVIRONMENT = 0x400;
    const uint EXTENDED_STARTUPINFO_PRESENT = 0x80000;

    [StructLayout(LayoutKind.Sequential)]
    public struct MandatoryLabel
    {
        public IntPtr Sid;
        public uint Attributes;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct SecurityAttributes
    {
        public int Size;
        public IntPtr Descriptor;
        public int Inherits;
    }

    // Of what Windows tells about a file, only the begin is read.
    [StructLayout(LayoutKind.Sequential, Size = 52)]
    public struct FileInformation
    {
        public uint Attributes;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct JobLimits
    {
        public long ProcessTime;
        public long JobTime;
        public uint Flags;
        public UIntPtr MinimumWorkingSet;
        public UIntPtr MaximumWorkingSet;
        public uint ActiveProcesses;
        public UIntPtr Affinity;
        public uint PriorityClass;
        public uint SchedulingClass;
        public ulong ReadOperations;
        public ulong WriteOperations;
        public ulong OtherOperations;
        public ulong ReadBytes;
        public ulong WrittenBytes;
        public ulong OtherBytes;
        public UIntPtr ProcessMemory;
        public UIntPtr JobMemory;
        public UIntPtr PeakProcessMemory;
        public UIntPtr PeakJobMemory;
    }

    [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
    public struct StartupInfo
    {
        public int Size;
        public string Reserved;
        public string Desktop;
        public string Title;
        public uint X;
        public uint Y;
        public uint Width;
        public uint Height;
        public uint Columns;
        public uint Lines;
        public uint Colours;
        public uint Flags;
        public ushort ShowWindow;
        public ushort ReservedSize;
        public IntPtr ReservedBytes;
        public IntPtr Input;
        public IntPtr Output;
        public IntPtr Errors;
    }

    [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
    public struct StartupInfoEx
    {
        public StartupInfo Info;
        public IntPtr Attributes;
    }

    [StructLayout(LayoutKind.Sequential)]
    public struct ProcessInformation
    {
        public IntPtr Process;
        public IntPtr Thread;
        public uint ProcessId;
        public uint ThreadId;
    }

    [DllImport("kernel32.dll")]
    static extern IntPtr GetCurrentProcess();

    [DllImport("kernel32.dll")]
    static extern uint GetCurrentProcessId();

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern IntPtr GetStdHandle(int which);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool SetHandleInformation(IntPtr handle, uint mask, uint flags);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool InitializeProcThreadAttributeList(IntPtr list, int count, uint flags, ref IntPtr size);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool UpdateProcThreadAttribute(IntPtr list, uint flags, IntPtr attribute, IntPtr value,
        IntPtr size, IntPtr previous, IntPtr returnedSize);

    [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern IntPtr CreateJobObject(IntPtr security, string name);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool SetInformationJobObject(IntPtr job, int what, ref JobLimits limits, int size);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool AssignProcessToJobObject(IntPtr job, IntPtr process);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool TerminateProcess(IntPtr process, uint code);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern uint ResumeThread(IntPtr thread);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern uint WaitForSingleObject(IntPtr handle, uint milliseconds);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool GetExitCodeProcess(IntPtr process, out uint code);

    [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern IntPtr CreateFile(string path, uint access, uint sharing, IntPtr security, uint disposition,
        uint flags, IntPtr template);

    [DllImport("kernel32.dll", SetLastError = true)]
    static extern bool GetFileInformationByHandle(IntPtr handle, out FileInformation file);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool OpenProcessToken(IntPtr process, uint access, out IntPtr token);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool CreateRestrictedToken(IntPtr token, uint flags, uint disabledCount, IntPtr disabled,
        uint privilegeCount, IntPtr privileges, uint restrictedCount, IntPtr restricted, out IntPtr result);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool SetTokenInformation(IntPtr token, int what, ref MandatoryLabel label, int size);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool SetTokenInformation(IntPtr token, int what, ref IntPtr pointer, int size);

    [DllImport("advapi32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern bool ConvertStringSidToSid(string text, out IntPtr sid);

    [DllImport("advapi32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern bool ConvertStringSecurityDescriptorToSecurityDescriptor(string text, uint revision,
        out IntPtr descriptor, IntPtr size);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool GetSecurityDescriptorDacl(IntPtr descriptor, out bool present, out IntPtr acl,
        out bool defaulted);

    [DllImport("advapi32.dll", SetLastError = true)]
    static extern bool GetSecurityDescriptorSacl(IntPtr descriptor, out bool present, out IntPtr acl,
        out bool defaulted);

    [DllImport("advapi32.dll")]
    static extern uint SetSecurityInfo(IntPtr handle, int kind, uint parts, IntPtr owner, IntPtr group,
        IntPtr dacl, IntPtr sacl);

    [DllImport("advapi32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern bool CreateProcessAsUser(IntPtr token, string program, StringBuilder commandLine,
        IntPtr processSecurity, IntPtr threadSecurity, bool inherits, uint flags, IntPtr environment,
        string folder, ref StartupInfoEx startup, out ProcessInformation child);

    [DllImport("user32.dll", SetLastError = true)]
    static extern IntPtr GetProcessWindowStation();

    [DllImport("user32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern bool GetUserObjectInformation(IntPtr handle, int what, byte[] name, int size, out int length);

    [DllImport("user32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
    static extern IntPtr CreateDesktop(string name, string device, IntPtr mode, uint flags, uint access,
        ref SecurityAttributes security);

    [DllImport("user32.dll", SetLastError = true)]
    static extern bool CloseDesktop(IntPtr desktop);
}
