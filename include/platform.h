// The platform layer: everything the system asks of the machine it runs on. Threads, memory, files, processes,
// windows, drawing, fonts, pictures, clipboard, printers, ports, mail and file transfer.
//
// Handles are numbers, never pointers; 0 = none, and a handle whose object is gone is recognised. Unless told
// otherwise a result is nonzero when the call did its work; GetLastError() then tells the thread why not.
// Texts are single bytes of code page 437, file names included. Any thread may call anything.
#pragma once
#include <cstddef>
#include "types.h"

using HANDLE = u32;
using HWND = HANDLE;
using HDC = HANDLE;
using HBITMAP = HANDLE;
using HBRUSH = HANDLE;
using HPEN = HANDLE;
using HFONT = HANDLE;
using HRGN = HANDLE;
using HCURSOR = HANDLE;
using HGLOBAL = HANDLE;
using HENHMETAFILE = HANDLE;
using HINTERNET = HANDLE;
using COLORREF = u32;      // 0x00BBGGRR
using TEXT = const void*;  // a text handed in
using BUF = void*;         // a buffer that is filled

constexpr HANDLE INVALID_HANDLE = 0xFFFFFFFF;  // what a failed CreateFileA answers

// What GetLastError answers
enum : u32 {
    ERROR_NO_FILE = 2,
    ERROR_NO_FOLDER = 3,
    ERROR_NOT_ALLOWED = 5,
    ERROR_INVALID_HANDLE = 6,
    ERROR_NO_MEMORY = 8,
    ERROR_IN_USE = 32,
    ERROR_BAD_ARGUMENT = 87,
    ERROR_DISK_FULL = 112,
    ERROR_CANCELLED = 1223,
    ERROR_NO_PRINTER = 1801,
};

// What a guarded body can end with
enum : u32 {
    FAULT_BAD_ADDRESS = 0xC0000005,
    FAULT_NO_MEMORY = 0xC0000017,
    FAULT_BAD_INSTRUCTION = 0xC000001D,
    FAULT_DIVISION_BY_ZERO = 0xC0000094,
    FAULT_STACK_OVERFLOW = 0xC00000FD,
    FAULT_EXCEPTION = 0xE06D7363,  // a C++ exception nobody caught
};

enum : u32 {
    WAIT_SIGNALLED = 0,
    WAIT_MESSAGE = 1,
    WAIT_TIMEOUT = 258,
    WAIT_FAILED = 0xFFFFFFFF,
    INFINITE = 0xFFFFFFFF
};
enum : i32 { THREAD_PRIORITY_LOWEST = -2, THREAD_PRIORITY_NORMAL = 0 };
enum : u32 { HEAP_GENERATE_EXCEPTIONS = 4, HEAP_ZERO_MEMORY = 8 };
enum : u32 { FILE_READ = 0x80000000, FILE_WRITE = 0x40000000, FILE_EMPTY = 2, FILE_MUST_EXIST = 3, FILE_KEEP = 4 };
enum : u32 { FILE_MISSING = 0xFFFFFFFF, FILE_FOLDER = 0x10, FILE_PLAIN = 0x80 };

// Messages to a window procedure
enum : u32 {
    WM_COMMAND = 273,
    PFM_KEY = 0x401,        // what = code, value = modifier bits
    PFM_MOUSE = 0x402,      // what = event code, value = x and y, 16 signed bits each, x in the low half
    PFM_SIZE = 0x403,       // value = new client width and depth, as above
    PFM_CLOSE = 0x404,      // the user asks to close the window
    PFM_ACTIVE = 0x405,     // what = 1 active, 0 not
    PFM_MENU = 0x406,       // what = entry of the window menu, from 1
    PFM_MODIFIERS = 0x407,  // what = the modifier bits now held
};

// Window styles
enum : u32 {
    WS_CAPTION = 0xC00000,
    WS_CLOSE_BOX = 0x80000,
    WS_SIZING_FRAME = 0x40000,
    WS_MINIMISE_BOX = 0x20000,
    WS_MAXIMISE_BOX = 0x10000,
    WS_ANY_FRAME = 0x00CF0000,  // all of them; a popup has none
};

constexpr i32 GWL_USERDATA = -21;
enum : u32 { MB_OK = 0, MB_YESNO = 4, MB_DEFAULT_NO = 0x100 };
enum : i32 { ID_OK = 1, ID_YES = 6, ID_NO = 7 };
enum : u32 { IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514 };
enum : i32 { VK_LBUTTON = 1, VK_CANCEL = 3, VK_SHIFT = 0x10, VK_ESCAPE = 0x1B, VK_F9 = 0x78 };
constexpr u32 CF_TEXT = 1;

// Drawing
enum : i32 { WHITE_BRUSH = 0, BLACK_BRUSH = 4, HOLLOW_BRUSH = 5, BLACK_PEN = 7, SYSTEM_FONT = 13 };
enum : i32 {
    HORZSIZE = 4,
    VERTSIZE = 6,
    LOGPIXELSX = 88,
    LOGPIXELSY = 90,
    PHYSICALWIDTH = 110,
    PHYSICALHEIGHT = 111,
    PHYSICALOFFSETX = 112,
    PHYSICALOFFSETY = 113,
};
enum : u32 { SRCCOPY = 0x00CC0020, PATCOPY = 0x00F00021 };
enum : i32 { COLORONCOLOR = 3, HALFTONE = 4 };
enum : i32 { TRANSPARENT = 1, OPAQUE = 2 };
constexpr i32 HS_VERTICAL = 1;
constexpr u32 GRADIENT_FILL_RECT_V = 1;

// Printers
enum : u32 {
    DM_ORIENTATION = 1,
    DM_PAPERSIZE = 2,
    DM_PAPERLENGTH = 4,
    DM_PAPERWIDTH = 8,
    DM_COPIES = 0x100,
    DM_DEFAULTSOURCE = 0x200,
    DM_PRINTQUALITY = 0x400,
    DM_YRESOLUTION = 0x2000,
    DM_COLLATE = 0x8000,
};
enum : i32 { DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2, DMPAPER_USER = 256 };
enum : u32 { DM_OUT_BUFFER = 2, DM_IN_PROMPT = 4, DM_IN_BUFFER = 8 };
enum : u32 { DC_BINS = 6, DC_BINNAMES = 12 };
enum : u32 { PRINTER_ENUM_LOCAL = 2, PRINTER_ENUM_CONNECTIONS = 4 };

struct RECT {
    i32 left, top, right, bottom;  // right and bottom lie outside
};
struct POINT {
    i32 x, y;
};
struct SIZE {
    i32 cx, cy;
};
struct MSG {
    HWND hwnd;
    u32 message;
    u64 wParam;
    i64 lParam;
};
struct MEMORYSTATUSEX {
    u32 dwLength, dwMemoryLoad;  // 64; per cent in use
};
struct WIN32_FIND_DATAA {
    char cFileName[260];
};
struct STARTUPINFOA {
    u32 cb, words[16];  // 68 bytes that nobody reads
};
struct PROCESS_INFORMATION {
    HANDLE hProcess, hThread;
    u32 dwProcessId, dwThreadId;
};
struct pf_timeb {
    i64 time;
    u16 millitm;
};

struct BITMAPINFOHEADER {  // as stored in pictures
    u32 biSize;
    i32 biWidth, biHeight;
    u16 biPlanes, biBitCount;
    u32 biCompression, biSizeImage;
    i32 biXPelsPerMeter, biYPelsPerMeter;
    u32 biClrUsed, biClrImportant;
};
struct BITMAPCOREHEADER {  // the older form
    u32 bcSize;
    u16 bcWidth, bcHeight, bcPlanes, bcBitCount;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    u32 bmiColors[1];  // 0x00RRGGBB
};
static_assert(sizeof(BITMAPINFOHEADER) == 40 && sizeof(BITMAPCOREHEADER) == 12);
struct TRIVERTEX {
    i32 x, y;
    u16 Red, Green, Blue, Alpha;  // value x 256
};
struct GRADIENT_RECT {
    u32 UpperLeft, LowerRight;
};

struct LOGFONTA {
    i32 lfHeight, lfWidth, lfEscapement, lfOrientation, lfWeight;
    u32 lfItalic, lfUnderline, lfPitchAndFamily;
    char lfFaceName[32];
};
struct ENUMLOGFONTA {
    LOGFONTA elfLogFont;
    char elfStyle[32];
};
struct TEXTMETRICA {
    i32 tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading, tmAveCharWidth;
};

struct DEVMODEA {
    u32 dmFields;
    i32 dmOrientation, dmPaperSize, dmPaperLength, dmPaperWidth, dmCopies, dmDefaultSource, dmPrintQuality,
        dmYResolution, dmCollate;
    char pfOptions[472];  // further options of the queue, "name=value name=value"
};
struct PRINTER_INFO_2A {
    DEVMODEA* pDevMode;
};
struct PRINTER_INFO_4A {
    char* pPrinterName;
};
struct DOCINFOA {
    TEXT lpszDocName;
};
struct DCB {
    u32 BaudRate, fParity, Parity, ByteSize, StopBits;
};
struct MapiFileDesc {
    TEXT lpszPathName;
};
struct MapiMessage {
    TEXT lpszSubject, lpszNoteText;
    u32 nFileCount;
    const MapiFileDesc* lpFiles;
};

using pf_window_proc = i64 (*)(HWND window, u32 message, u64 what, i64 value);
struct pf_window {
    HWND parent;  // 0 = the frame itself
    RECT outer;   // in the parent's client area
    u32 style;
    TEXT title;
    pf_window_proc procedure;
};

#pragma GCC visibility push(default)
extern "C" {

// ---- errors
u32 GetLastError();
void SetLastError(u32 code);
u32 pf_error_text(u32 code, BUF text, u32 size);
void pf_log(TEXT line);  // with the time, into kavren.log

// ---- threads, events, time
HANDLE CreateThread(const void*, u64 stack, u32 (*routine)(void*), void* argument, u32, u32* id);
u32 GetCurrentThreadId();
HANDLE GetCurrentThread();
i32 SetThreadPriority(HANDLE thread, i32 priority);
void Sleep(u32 ms);
u32 TlsAlloc();  // indexes begin at 1
i32 TlsSetValue(u32 index, void* value);
void* TlsGetValue(u32 index);
HANDLE CreateEventA(const void*, i32 manual, i32 signalled, TEXT none);
i32 SetEvent(HANDLE event);
i32 ResetEvent(HANDLE event);
u32 WaitForSingleObject(HANDLE event, u32 ms);
u32 MsgWaitForMultipleObjects(u32 count, const HANDLE* events, i32 all, u32 ms, u32 mask);
u32 timeGetTime();
i64 _time64(i64* seconds);
i32 _ftime64_s(pf_timeb* now);

// ---- locks and faults
i32 pf_lock_try(i32* word);  // takes the word when bit 0 is clear; answers its old value
void pf_lock_free(i32* word);
// What the thread must give back even after a fault. "what" may not lie on the stack, which is gone by then.
void pf_hold(void (*give_back)(void*), void* what);
void pf_drop(void* what);
u32 pf_guard(void (*body)(void*), void* argument, i32 (*trap)(u32 code, void* pointers));
void pf_room(u32 bytes);  // raises a stack overflow now when less is left

// ---- memory
HANDLE HeapCreate(u32 flags, u64 first, u64 most);
void* HeapAlloc(HANDLE heap, u32 flags, u64 size);
i32 HeapFree(HANDLE heap, u32, void* block);
i32 HeapDestroy(HANDLE heap);
u64 pf_heap_size(HANDLE heap, const void* block);  // as asked for; 0 = not a block of this heap
HGLOBAL GlobalAlloc(u32 flags, u64 size);
void* GlobalLock(HGLOBAL block);
i32 GlobalUnlock(HGLOBAL block);
i32 GlobalMemoryStatusEx(MEMORYSTATUSEX* status);

// ---- files and paths
u32 pf_path(TEXT name, i32 create, char* path, u32 size);  // the machine's own path; its length, 0 = none
u32 pf_name(const char* path, BUF name, u32 size);         // and back
HANDLE CreateFileA(TEXT name, u32 access, u32 share, const void*, u32 how, u32, HANDLE);
i32 ReadFile(HANDLE file, BUF bytes, u32 count, u32* got, const void*);
i32 WriteFile(HANDLE file, TEXT bytes, u32 count, u32* put, const void*);
i32 SetEndOfFile(HANDLE file);
u32 GetFileSize(HANDLE file, u32* high);
i32 CloseHandle(HANDLE any);
u32 GetFileAttributesA(TEXT name);
int _access(TEXT name, int);
i32 CopyFileA(TEXT from, TEXT to, i32 keep);
i32 DeleteFileA(TEXT name);
HANDLE FindFirstFileA(TEXT pattern, WIN32_FIND_DATAA* found);
i32 FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found);
i32 FindClose(HANDLE search);
u32 GetTempPathA(u32 size, BUF path);
i32 SHGetFolderPathA(HWND, i32 folder, HANDLE, u32, BUF path);  // 0 = done
i64 pf_seek(HANDLE file, i64 offset, u32 from);                 // 0 start, 1 here, 2 end; the new place, -1 = failed
i32 pf_commit(HANDLE file);
i32 pf_replace(TEXT from, TEXT to);
i32 pf_file_info(TEXT name, u64* size, i64* changed);
u32 pf_settings_file(BUF path, u32 size);  // of this run, as the ini calls take it
u32 pf_program_folder(BUF path, u32 size);
u32 pf_computer_name(BUF name, u32 size);
u32 pf_user_name(BUF name, u32 size);
i32 pf_pick_file(HWND owner, TEXT start, TEXT filter, i32 save, BUF result, u32 size);

// ---- ini files
u32 GetPrivateProfileStringA(TEXT section, TEXT key, TEXT preset, BUF value, u32 size, TEXT file);
i32 WritePrivateProfileStringA(TEXT section, TEXT key, TEXT value, TEXT file);
u32 GetProfileStringA(TEXT section, TEXT key, TEXT preset, BUF value, u32 size);
u32 pf_setting_line(TEXT section, u32 line, BUF key, u32 key_size, BUF value, u32 size);  // lines from 0; 0 = no more

// ---- processes and modules
u32 WinExec(TEXT command, u32 show);  // above 31 = started
i32 CreateProcessA(TEXT program, TEXT command, const void*, const void*, i32, u32, const void*, TEXT folder,
                   const STARTUPINFOA*, PROCESS_INFORMATION* started);
i32 EnumProcesses(u32* ids, u32 bytes, u32* used);
HANDLE OpenProcess(u32 access, i32, u32 id);
i32 EnumProcessModules(HANDLE process, HANDLE* modules, u32 bytes, u32* used);
u32 GetModuleFileNameExA(HANDLE process, HANDLE module, BUF name, u32 size);
void* LoadLibraryA(TEXT name);
void* GetProcAddress(void* library, TEXT name);
i32 FreeLibrary(void* library);

// ---- windows and messages
i32 GetClientRect(HWND window, RECT* area);
i64 SetWindowLongA(HWND window, i32 index, i64 value);
i64 GetWindowLongA(HWND window, i32 index);
i32 GetWindowTextA(HWND window, BUF title, i32 size);
i32 ShowWindow(HWND window, i32 show);
i32 PeekMessageA(MSG* message, HWND window, u32, u32, u32 remove);
i64 DispatchMessageA(const MSG* message);
i32 PostMessageA(HWND window, u32 message, u64 what, i64 value);
i64 SendMessageA(HWND window, u32 message, u64 what, i64 value);
i32 MessageBoxA(HWND owner, TEXT text, TEXT caption, u32 flags);
HCURSOR LoadCursorA(HANDLE, u32 name);
i32 CreateCaret(HWND window, HBITMAP, i32 width, i32 height);
i32 SetCaretPos(i32 x, i32 y);
i32 MessageBeep(u32);

void pf_keep_size();                  // of the frame, for the next start
i32 pf_start(i32 argc, char** argv);  // 0 done, 1 no display and not headless, 2 settings file damaged
void pf_pump(u32 ms);
HWND pf_window_create(const pf_window* window);
void pf_window_destroy(HWND window);
void pf_window_place(HWND window, const RECT* outer);
void pf_window_raise(HWND window);
void pf_window_title(HWND window, TEXT title);
HDC pf_window_dc(HWND window);
void pf_window_cursor(HWND window, HCURSOR cursor);
void pf_caret_show(HWND window, i32 on);
void pf_window_menu(HWND window, TEXT items);  // parted by byte 255
void pf_window_touch(HWND window, const RECT* area);
void pf_window_room(HWND window, const RECT* area);  // where its windows are kept, and how large they become

// ---- keys and mouse
i16 GetAsyncKeyState(i32 key);
i16 GetKeyState(i32 key);
i32 GetCursorPos(POINT* place);
i32 ScreenToClient(HWND window, POINT* place);

// ---- device contexts and drawing
HDC CreateCompatibleDC(HDC like);
i32 DeleteDC(HDC dc);
HBITMAP CreateCompatibleBitmap(HDC dc, i32 width, i32 depth);
HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* format, u32, void** pixels, HANDLE, u32);
HANDLE SelectObject(HDC dc, HANDLE object);
i32 DeleteObject(HANDLE object);
HANDLE GetStockObject(i32 which);
i32 GetDeviceCaps(HDC dc, i32 which);
HRGN CreateRectRgn(i32 left, i32 top, i32 right, i32 bottom);
i32 SelectClipRgn(HDC dc, HRGN region);
i32 ExcludeClipRect(HDC dc, i32 left, i32 top, i32 right, i32 bottom);
i32 GetClipBox(HDC dc, RECT* area);
i32 PtVisible(HDC dc, i32 x, i32 y);
HBRUSH CreateSolidBrush(COLORREF colour);
HBRUSH CreateHatchBrush(i32 style, COLORREF colour);
HBRUSH CreateDIBPatternBrushPt(const void* bitmap, u32);
HPEN CreatePen(i32 style, i32 width, COLORREF colour);
i32 FillRect(HDC dc, const RECT* area, HBRUSH brush);
i32 Rectangle(HDC dc, i32 left, i32 top, i32 right, i32 bottom);
i32 PatBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, u32 how);
i32 BitBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, u32 how);
i32 StretchBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
               i32 from_depth, u32 how);
i32 StretchDIBits(HDC dc, i32 x, i32 y, i32 width, i32 depth, i32 from_x, i32 from_y, i32 from_width, i32 from_depth,
                  const void* pixels, const BITMAPINFO* format, u32, u32 how);
i32 SetStretchBltMode(HDC dc, i32 mode);
u64 pf_dib_bytes(const void* header, u64 available);  // 0 = damaged, or larger than there are
const void* pf_dib_pixels(const void* header);        // of a picture that pf_dib_bytes found whole
i32 GradientFill(HDC dc, const TRIVERTEX* corners, u32, const GRADIENT_RECT* areas, u32, u32 direction);
i32 ScrollDC(HDC dc, i32 dx, i32 dy, const RECT* area, const RECT* clip, HRGN, RECT* uncovered);
u32 GetPixel(HDC dc, i32 x, i32 y);
i32 TransparentBlt(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
                   i32 from_depth, COLORREF left_out);
i32 AlphaBlend(HDC dc, i32 x, i32 y, i32 width, i32 depth, HDC from, i32 from_x, i32 from_y, i32 from_width,
               i32 from_depth, u32);
i32 pf_line_alpha(HDC dc, i32 width, i32 x1, i32 y1, i32 x2, i32 y2, u32 alpha, COLORREF colour);
i32 SetBkMode(HDC dc, i32 mode);
COLORREF SetBkColor(HDC dc, COLORREF colour);
COLORREF SetTextColor(HDC dc, COLORREF colour);
i32 GdiFlush();

// ---- text and fonts
HFONT CreateFontIndirectA(const LOGFONTA* font);
i32 TextOutA(HDC dc, i32 x, i32 y, TEXT text, i32 bytes);
i32 GetTextExtentPoint32A(HDC dc, TEXT text, i32 bytes, SIZE* size);
i32 SetTextCharacterExtra(HDC dc, i32 pixels);
i32 SetTextJustification(HDC dc, i32 extra, i32 blanks);
i32 GetTextMetricsA(HDC dc, TEXTMETRICA* metrics);
i32 GetTextFaceA(HDC dc, i32 size, BUF face);
i32 EnumFontFamiliesA(HDC dc, TEXT family, i32 (*each)(const ENUMLOGFONTA*, const TEXTMETRICA*, u32 kind, i64 own),
                      i64 own);

// ---- pictures: rows top first, pixels B G R or B G R A
u32 image_load(const void* bytes, u64 size);
u32 image_load_file(TEXT name);
u32 image_create(i32 width, i32 depth, i32 bits);
void image_free(u32 image);
i32 image_width(u32 image);
i32 image_depth(u32 image);
i32 image_bits(u32 image);
i32 image_pitch(u32 image);
uchar* image_pixels(u32 image);
HDC image_dc(u32 image);
i32 image_draw(u32 image, HDC dc, i32 x, i32 y, i32 width, i32 depth);
HENHMETAFILE SetEnhMetaFileBits(u32 bytes, const void* data);
i32 DeleteEnhMetaFile(HENHMETAFILE file);
i32 pf_metafile_bounds(HENHMETAFILE file, RECT* bounds);
i32 pf_metafile_draw(HENHMETAFILE file, HDC dc, i32 x, i32 y, i32 width, i32 depth);

// ---- clipboard
i32 OpenClipboard(HWND owner);
i32 EmptyClipboard();
HANDLE SetClipboardData(u32 format, HGLOBAL block);
HANDLE GetClipboardData(u32 format);
i32 IsClipboardFormatAvailable(u32 format);
i32 CloseClipboard();

// ---- printers
i32 EnumPrintersA(u32 flags, TEXT, u32 level, BUF names, u32 size, u32* needed, u32* count);
i32 OpenPrinterA(TEXT name, HANDLE* printer, const void*);
i32 ClosePrinter(HANDLE printer);
i32 GetPrinterA(HANDLE printer, u32 level, BUF record, u32 size, u32* needed);
i32 DocumentPropertiesA(HWND owner, HANDLE printer, TEXT name, DEVMODEA* out, const DEVMODEA* in, u32 mode);
i32 DeviceCapabilitiesA(TEXT name, TEXT port, u32 what, BUF list, const DEVMODEA* settings);
HDC CreateDCA(TEXT driver, TEXT name, TEXT, const DEVMODEA* settings);
HDC ResetDCA(HDC dc, const DEVMODEA* settings);
i32 StartDocA(HDC dc, const DOCINFOA* document);
i32 StartPage(HDC dc);
i32 EndPage(HDC dc);
i32 EndDoc(HDC dc);
i32 AbortDoc(HDC dc);
u32 StartDocPrinterA(HANDLE printer, u32 level, const void*);
i32 StartPagePrinter(HANDLE printer);
i32 WritePrinter(HANDLE printer, TEXT bytes, u32 count, u32* put);
i32 EndPagePrinter(HANDLE printer);
i32 EndDocPrinter(HANDLE printer);

// ---- ports, mail, file transfer
i32 GetCommState(HANDLE port, DCB* state);
i32 SetCommState(HANDLE port, const DCB* state);
u32 MAPISendMail(u64, u64, const MapiMessage* mail, u32 flags, u32);  // 0 = handed over
HINTERNET InternetOpenA(TEXT agent, u32 access, TEXT, TEXT, u32);
HINTERNET InternetConnectA(HINTERNET session, TEXT server, u16 port, TEXT user, TEXT password, u32 service, u32, u64);
i32 FtpPutFileA(HINTERNET connection, TEXT local, TEXT remote, u32 how, u64);
i32 InternetCloseHandle(HINTERNET any);

// ---- what the C library lacks
i32 _i64toa_s(i64 value, BUF text, u64 size, int base);  // 0 = done
void pf_sort(void* rows, u64 count, u64 size, int (*compare)(const void*, const void*));
i32 pf_password_hash(TEXT typed, BUF kept, u32 size);
i32 pf_password_ok(TEXT typed, TEXT kept);

// ---- commands of a scripted run; a window is named by its title, empty = the active one
i32 pf_test_command(TEXT line);  // any of the following as a line of text: "key 312", "answer yes"
i32 pf_test_window(TEXT title);
i32 pf_test_key(u32 code, u32 bits);
i32 pf_test_text(TEXT typed);
i32 pf_test_mouse(u32 code, i32 x, i32 y);
i32 pf_test_size(i32 width, i32 depth);  // of the inner area
i32 pf_test_answer(TEXT answer);
i32 pf_test_clipboard(TEXT text);
i32 pf_test_memory(u32 percent);
i32 pf_test_idle(u32 ms);
i32 pf_test_shot(TEXT file);
i32 pf_test_texts(TEXT file);
i32 pf_test_quit();

i32 pf_test_waits(HANDLE event);                                         // a thread waits there for a key
u32 pf_test_text_in(HWND window, const RECT* area, BUF text, u32 size);  // what a person reads there

// Further commands of the host: 1 done, 0 failed; what is written into answer is told to who sent the line.
using pf_test_more = i32 (*)(TEXT line, BUF answer, u32 size);
void pf_test_extend(pf_test_more commands);
}
#pragma GCC visibility pop
