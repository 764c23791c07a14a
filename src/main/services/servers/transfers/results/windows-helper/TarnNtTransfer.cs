// Changes single files in a folder of the user. Whatever lies below that folder is opened relative to
// the handle of its parent and never through a link, so that nobody can lead a change elsewhere.
using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;
using Microsoft.Win32.SafeHandles;

public static class TarnNtTransfer {
  // One request a line. The folder is held from READY on, and nothing changes before "continue".
  public static void Serve(Stream input, Stream output) {
    StreamReader reader = new StreamReader(input, new UTF8Encoding(false));
    StreamWriter writer = new StreamWriter(output, Encoding.ASCII);
    writer.NewLine = "\r\n";
    writer.AutoFlush = true;
    for (string line = reader.ReadLine(); line != null; line = reader.ReadLine()) {
      Dictionary<string, string> request = Fields(line);
      try {
        using (HeldTarget target = new HeldTarget(request)) {
          writer.WriteLine("TARN_TRANSFER_READY");
          if (reader.ReadLine() != "continue") throw new Refusal("not allowed");
          new Change(target, request).Run();
        }
        writer.WriteLine("TARN_TRANSFER_DONE");
      } catch (Exception) {
        writer.WriteLine("TARN_TRANSFER_REFUSED");
      }
    }
  }

  // Null for what is missing or empty.
  internal static string Text(Dictionary<string, string> request, string key) {
    string text;
    return request.TryGetValue(key, out text) && text != "" ? text : null;
  }

  // Of a JSON object without blanks, whose values are texts, true, false and null.
  static Dictionary<string, string> Fields(string line) {
    Dictionary<string, string> fields = new Dictionary<string, string>();
    int end = 0;
    foreach (Match field in Field.Matches(line)) {
      string word = field.Groups[3].Value;
      fields[field.Groups[1].Value] = word == "" ? Escape.Replace(field.Groups[2].Value, Plain) : word == "null" ? "" : word;
      end = field.Index + field.Length;
    }
    if (line.Substring(end) != "}") throw new FormatException("not a request");
    return fields;
  }

  static readonly Regex Field = new Regex("\\G[{,]\"(\\w+)\":(?:\"((?:[^\"\\\\]|\\\\.)*)\"|(true|false|null))");
  static readonly Regex Escape = new Regex("\\\\(?:u([0-9a-f]{4})|(.))");

  static string Plain(Match escape) {
    string code = escape.Groups[1].Value;
    if (code != "") return ((char)Convert.ToInt32(code, 16)).ToString();
    int control = "bfnrt".IndexOf(escape.Groups[2].Value, StringComparison.Ordinal);
    return control < 0 ? escape.Groups[2].Value : "\b\f\n\r\t"[control].ToString();
  }
}

class Refusal : Exception {
  public Refusal(string reason) : base(reason) {}
}

// The folder in which the file lies, with the name that the file has there.
class HeldTarget : IDisposable {
  const int PartsMax = 128;
  public readonly SafeFileHandle Folder;
  public readonly string Name;

  public HeldTarget(Dictionary<string, string> request) {
    string root = TarnNtTransfer.Text(request, "root");
    string[] parts = (TarnNtTransfer.Text(request, "relative") ?? "").Split('/');
    if (root == null || !Path.IsPathRooted(root) || parts.Length > PartsMax) throw new Refusal("path");
    foreach (string part in parts) Native.CheckName(part);
    SafeFileHandle folder = Native.OpenByPath(root, true);
    try {
      FileFacts found = Native.FactsOf(folder, true);
      bool isGranted = found.Volume.ToString() == TarnNtTransfer.Text(request, "rootDev")
        && found.Index.ToString() == TarnNtTransfer.Text(request, "rootIno");
      if (!isGranted) throw new Refusal("another folder");
      for (int at = 0; at < parts.Length - 1; at++) {
        SafeFileHandle inner = Native.OpenFolder(folder, parts[at]);
        folder.Dispose();
        folder = inner;
        if (Native.FactsOf(folder, true).Volume != found.Volume) throw new Refusal("another disk");
      }
    } catch {
      folder.Dispose();
      throw;
    }
    Folder = folder;
    Name = parts[parts.Length - 1];
  }

  public void Dispose() {
    Folder.Dispose();
  }
}

class Change {
  const string Witness = ".tarn-old-";
  readonly HeldTarget target;
  readonly string operation, expected, desired, blob, backup, witness;
  readonly bool interrupted;

  public Change(HeldTarget target, Dictionary<string, string> request) {
    this.target = target;
    operation = TarnNtTransfer.Text(request, "operation");
    expected = TarnNtTransfer.Text(request, "expected");
    desired = TarnNtTransfer.Text(request, "desired");
    blob = TarnNtTransfer.Text(request, "blob");
    backup = TarnNtTransfer.Text(request, "backup");
    witness = TarnNtTransfer.Text(request, "witness");
    interrupted = TarnNtTransfer.Text(request, "interrupted") == "true";
  }

  public void Run() {
    if (witness == null || !witness.StartsWith(Witness, StringComparison.Ordinal)) throw new Refusal("witness");
    Native.CheckName(witness);
    if (operation == "apply") Apply();
    else if (operation == "recover") Recover();
    else throw new Refusal("operation");
  }

  void Apply() {
    using (OpenedFile old = OpenedFile.Find(target.Folder, target.Name)) {
      byte[] before = Read(old, false);
      byte[] next = desired == null ? null : OpenedFile.ReadPrivate(blob);
      Require(before, expected);
      Require(next, desired);
      if (old == null) {
        if (next != null) Install(next);
        return;
      }
      using (FileStream copy = new FileStream(backup, FileMode.CreateNew, FileAccess.Write, FileShare.ReadWrite)) {
        copy.Write(before, 0, before.Length);
        copy.Flush(true);
      }
      Replace(old, witness, expected, false, next);
    }
  }

  void Recover() {
    using (OpenedFile current = OpenedFile.Find(target.Folder, target.Name))
    using (OpenedFile kept = OpenedFile.Find(target.Folder, witness)) {
      string digest = Digest(Read(current, true));
      bool isLost = current == null && kept != null && interrupted;
      if (digest != expected && digest != desired && !isLost) throw new Refusal("newer change");
      byte[] before = Read(kept, true);
      if (kept == null && expected != null) before = OpenedFile.ReadPrivate(backup);
      Require(before, expected);
      if (digest == expected) return;
      string aside = ".tarn-recovered-result-" + witness.Substring(Witness.Length) + "-" + Guid.NewGuid().ToString("N");
      if (current == null) Install(before);
      else Replace(current, aside, digest, true, before);
    }
  }

  // Moves a file away and puts another in its place; when that fails, it gets its name back. No name is
  // taken from a file that came meanwhile: then all of them stay.
  void Replace(OpenedFile file, string aside, string digest, bool links, byte[] next) {
    file.Rename(target.Folder, aside);
    try {
      Require(file.Read(links), digest);
      if (next != null) Install(next);
    } catch {
      try {
        file.Rename(target.Folder, target.Name);
      } catch (Refusal) {}
      throw;
    }
  }

  void Install(byte[] bytes) {
    string temporary = ".tarn-new-" + Guid.NewGuid().ToString("N");
    using (OpenedFile file = OpenedFile.Create(target.Folder, temporary)) {
      try {
        file.Write(bytes);
        file.Rename(target.Folder, target.Name);
      } catch {
        file.Delete();
        throw;
      }
    }
  }

  static byte[] Read(OpenedFile file, bool links) {
    return file == null ? null : file.Read(links);
  }

  static void Require(byte[] bytes, string digest) {
    if (Digest(bytes) != digest) throw new Refusal("another content");
  }

  static string Digest(byte[] bytes) {
    if (bytes == null) return null;
    using (SHA256 hash = SHA256.Create()) {
      return BitConverter.ToString(hash.ComputeHash(bytes)).Replace("-", "").ToLowerInvariant();
    }
  }
}

class OpenedFile : IDisposable {
  const long BytesMax = 100L * 1024 * 1024;
  readonly SafeFileHandle handle;
  readonly FileStream stream;

  OpenedFile(SafeFileHandle handle, FileAccess access) {
    this.handle = handle;
    try {
      Native.FactsOf(handle, false);
      stream = new FileStream(handle, access, 1, false);
    } catch {
      handle.Dispose();
      throw;
    }
  }

  // Null when there is none.
  public static OpenedFile Find(SafeFileHandle folder, string name) {
    SafeFileHandle handle = Native.OpenFile(folder, name, false);
    return handle == null ? null : new OpenedFile(handle, FileAccess.Read);
  }

  // Fails when the name is taken.
  public static OpenedFile Create(SafeFileHandle folder, string name) {
    return new OpenedFile(Native.OpenFile(folder, name, true), FileAccess.ReadWrite);
  }

  // A file of the application, outside of the user's folder.
  public static byte[] ReadPrivate(string path) {
    using (OpenedFile file = new OpenedFile(Native.OpenByPath(path, false), FileAccess.Read)) return file.Read(false);
  }

  public byte[] Read(bool links) {
    FileFacts before = Native.FactsOf(handle, false);
    if (before.Size > BytesMax || (before.Links != 1 && !links)) throw new Refusal("unsafe file");
    byte[] bytes = new byte[before.Size];
    stream.Position = 0;
    int read = 0;
    while (read < bytes.Length) {
      int count = stream.Read(bytes, read, bytes.Length - read);
      if (count == 0) throw new Refusal("shorter by now");
      read += count;
    }
    FileFacts after = Native.FactsOf(handle, false);
    if (after.Size != before.Size || after.Written != before.Written) throw new Refusal("changed meanwhile");
    return bytes;
  }

  public void Write(byte[] bytes) {
    stream.Write(bytes, 0, bytes.Length);
    stream.Flush(true);
  }

  // Fails when the name is taken.
  public void Rename(SafeFileHandle folder, string name) {
    Native.Rename(handle, folder, name);
  }

  public void Delete() {
    Native.Delete(handle);
  }

  public void Dispose() {
    stream.Dispose();
    handle.Dispose();
  }
}

struct FileFacts {
  public uint Volume, Links;
  public ulong Index;
  public long Size, Written;
}

static class Native {
  const uint ReadData = 0x1, WriteData = 0x2, AppendData = 0x4, ReadExtended = 0x8, WriteExtended = 0x10;
  const uint ReadAttributes = 0x80, WriteAttributes = 0x100;
  const uint DeleteAccess = 0x10000, ReadControl = 0x20000, Synchronize = 0x100000, GenericRead = 0x80000000;
  const uint ShareAll = 7, OpenExisting = 3;
  const uint BackupSemantics = 0x02000000, OpenReparsePoint = 0x00200000;
  const uint Open = 1, CreateNew = 2, OpenOrCreate = 3;
  const uint DirectoryFile = 0x1, SynchronousIo = 0x20, NonDirectoryFile = 0x40, OpenReparsePointOption = 0x200000;
  const uint CaseInsensitive = 0x40, NormalAttributes = 0x80;
  const uint DirectoryAttribute = 0x10, ReparseAttribute = 0x400;
  const int RenameInformation = 10, DispositionInformation = 13;
  const uint NameNotFound = 0xC0000034, PathNotFound = 0xC000003A;

  public static void CheckName(string name) {
    bool isName = name.Length > 0 && name.Length <= 255 && name != "." && name != ".."
      && name.IndexOfAny(new char[] { '/', '\\', ':', '\0' }) < 0;
    if (!isName) throw new Refusal("name");
  }

  public static SafeFileHandle OpenByPath(string path, bool isFolder) {
    uint flags = OpenReparsePoint | (isFolder ? BackupSemantics : 0);
    SafeFileHandle handle = CreateFileW(path, GenericRead, ShareAll, IntPtr.Zero, OpenExisting, flags, IntPtr.Zero);
    if (handle.IsInvalid) throw new Refusal("no such place");
    return handle;
  }

  // Made when it is missing.
  public static SafeFileHandle OpenFolder(SafeFileHandle parent, string name) {
    uint access = ReadData | ReadAttributes | Synchronize;
    SafeFileHandle handle = OpenRelative(parent, name, access, OpenOrCreate, DirectoryFile);
    if (handle == null) throw new Refusal("no such folder");
    return handle;
  }

  // Null when an existing one isn't there.
  public static SafeFileHandle OpenFile(SafeFileHandle parent, string name, bool isNew) {
    uint access = ReadData | ReadExtended | ReadAttributes | DeleteAccess | Synchronize;
    if (isNew) access |= WriteData | AppendData | WriteExtended | WriteAttributes | ReadControl;
    return OpenRelative(parent, name, access, isNew ? CreateNew : Open, NonDirectoryFile);
  }

  public static FileFacts FactsOf(SafeFileHandle handle, bool isFolder) {
    ByHandleInformation found;
    if (!GetFileInformationByHandle(handle, out found)) throw new Refusal("no information");
    bool hasKind = ((found.Attributes & DirectoryAttribute) != 0) == isFolder;
    if (!hasKind || (found.Attributes & ReparseAttribute) != 0) throw new Refusal("another kind");
    return new FileFacts {
      Volume = found.Volume,
      Links = found.Links,
      Index = ((ulong)found.IndexHigh << 32) | found.IndexLow,
      Size = ((long)found.SizeHigh << 32) | found.SizeLow,
      Written = ((long)found.WrittenHigh << 32) | found.WrittenLow
    };
  }

  public static void Rename(SafeFileHandle file, SafeFileHandle folder, string name) {
    CheckName(name);
    byte[] text = Encoding.Unicode.GetBytes(name);
    // Whether to replace, the folder, the length of the name, the name; aligned as pointers are.
    int start = 2 * IntPtr.Size + 4;
    byte[] information = new byte[start + text.Length + 2];
    byte[] place = BitConverter.GetBytes(folder.DangerousGetHandle().ToInt64());
    Array.Copy(place, 0, information, IntPtr.Size, IntPtr.Size);
    BitConverter.GetBytes(text.Length).CopyTo(information, 2 * IntPtr.Size);
    text.CopyTo(information, start);
    Set(file, information, RenameInformation);
    GC.KeepAlive(folder);
  }

  public static void Delete(SafeFileHandle file) {
    try {
      Set(file, new byte[] { 1 }, DispositionInformation);
    } catch (Refusal) {}
  }

  static void Set(SafeFileHandle file, byte[] information, int kind) {
    StatusBlock status;
    if (NtSetInformationFile(file, out status, information, (uint)information.Length, kind) != 0) {
      throw new Refusal("not changed");
    }
  }

  static SafeFileHandle OpenRelative(SafeFileHandle parent, string name, uint access, uint disposition, uint kind) {
    CheckName(name);
    IntPtr text = Marshal.StringToHGlobalUni(name);
    IntPtr wrapped = Marshal.AllocHGlobal(Marshal.SizeOf(typeof(UnicodeString)));
    try {
      ushort length = (ushort)(name.Length * 2);
      Marshal.StructureToPtr(new UnicodeString { Length = length, Room = length, Buffer = text }, wrapped, false);
      ObjectAttributes attributes = new ObjectAttributes {
        Length = (uint)Marshal.SizeOf(typeof(ObjectAttributes)),
        Root = parent.DangerousGetHandle(),
        Name = wrapped,
        Attributes = CaseInsensitive
      };
      SafeFileHandle handle;
      StatusBlock status;
      uint options = kind | SynchronousIo | OpenReparsePointOption;
      uint result = NtCreateFile(out handle, access, ref attributes, out status, IntPtr.Zero, NormalAttributes,
        ShareAll, disposition, options, IntPtr.Zero, 0);
      GC.KeepAlive(parent);
      if (result == 0) return handle;
      if (disposition == Open && (result == NameNotFound || result == PathNotFound)) return null;
      throw new Refusal("not opened");
    } finally {
      Marshal.FreeHGlobal(wrapped);
      Marshal.FreeHGlobal(text);
    }
  }

  [StructLayout(LayoutKind.Sequential)]
  struct UnicodeString {
    public ushort Length, Room;
    public IntPtr Buffer;
  }

  [StructLayout(LayoutKind.Sequential)]
  struct ObjectAttributes {
    public uint Length;
    public IntPtr Root, Name;
    public uint Attributes;
    public IntPtr Security, Quality;
  }

  [StructLayout(LayoutKind.Sequential)]
  struct StatusBlock {
    public IntPtr Status, Information;
  }

  [StructLayout(LayoutKind.Sequential)]
  struct ByHandleInformation {
    public uint Attributes, CreatedLow, CreatedHigh, ReadLow, ReadHigh, WrittenLow, WrittenHigh;
    public uint Volume, SizeHigh, SizeLow, Links, IndexHigh, IndexLow;
  }

  [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern SafeFileHandle CreateFileW(string path, uint access, uint share, IntPtr security,
    uint disposition, uint flags, IntPtr template);

  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool GetFileInformationByHandle(SafeFileHandle file, out ByHandleInformation information);

  [DllImport("ntdll.dll")]
  static extern uint NtCreateFile(out SafeFileHandle handle, uint access, ref ObjectAttributes attributes,
    out StatusBlock status, IntPtr size, uint fileAttributes, uint share, uint disposition, uint options,
    IntPtr extended, uint extendedLength);

  [DllImport("ntdll.dll")]
  static extern uint NtSetInformationFile(SafeFileHandle file, out StatusBlock status, byte[] information,
    uint length, int kind);
}
