// Files and folders, sums of their content, and XML files transformed by style sheets.
#include "GLO/uri.h"
#include "GLO/xslt.h"
#include "THR/cancel.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/file_search.h"
#include "WIN/files/file_watcher.h"
#include "WIN/files/folder_watcher.h"
#include "WIN/files/found_file.h"
#include "WIN/files/md5.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/run_loop.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Puts a slash at the end only when there is none, so "a" and "a/" both come out as "a/" and a
// name can be joined on directly. An empty folder becomes "/", which is the root.
std::wstring WithSlash(const std::wstring& folder) {
    return folder + (folder.ends_with(L"/") ? L"" : L"/");
}

void FileCopy(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(win::CopyFile(TextOf(arguments[0]), TextOf(arguments[1]))));
}

void FileMove(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(win::MoveFile(TextOf(arguments[0]), TextOf(arguments[1]))));
}

// Whether the path is a folder has to be asked before anything is removed, because the answer
// still needs it afterwards. For a folder the || stops at isFolder and RemoveFile is not called;
// for all else the answer is what RemoveFile returns, false included.
void FileRemove(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring path = TextOf(arguments[0]);
    const bool isFolder = win::DirectoryExists(path);
    if (isFolder) {
        win::RemoveFolderAndContents(path);
    }
    answer.Line(TruthWord(isFolder || win::RemoveFile(path)));
}

// The found object is both the search and its own iterator: IsValid ends the loop and ++ moves to
// the next entry. A pattern that matches nothing gives no lines at all.
void FileFind(const Arguments_t& arguments, Answer_t& answer) {
    for (win::FoundFile_t found(TextOf(arguments[0])); found.IsValid(); ++found) {
        answer.Line(TextWord(found.Name()), found.IsDirectory() ? "folder" : "file",
                    NumberWord(found.Size()), TimeWord(found.ModificationDate()));
    }
}

// The extension is optional: without a third argument an empty Optional_t goes to the search,
// which is not the same as an empty text. The call takes the extension before the depth, the
// reverse of their order on the command line.
void FileSearch(const Arguments_t& arguments, Answer_t& answer) {
    const auto extension = arguments.size() > 2
                               ? glo::Optional_t<std::wstring>(TextOf(arguments[2]))
                               : glo::Optional_t<std::wstring>();
    for (const std::wstring& path : win::RecursiveFindFile(
             WithSlash(TextOf(arguments[0])), extension, NumberOf<unsigned int>(arguments[1]),
             win::SystemFolderNameIgnores())) {
        answer.Line(TextWord(path));
    }
}

// Asks three implementations for a free name for the same folder and name, so that their rules can
// be compared in one line. The third works on URLs: the joined path becomes a file URL, is made
// unique there, and is then decoded and cut down with BaseExtension, so that it can be read beside
// the two plain names.
void FileUnique(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring folder = WithSlash(TextOf(arguments[0]));
    const std::wstring name = TextOf(arguments[1]);
    const std::wstring url = glo::uniqueFileUrl(glo::FileUrl(folder + name));
    answer.Line(TextWord(win::UniqueFileName(name, folder)),
                TextWord(base::file::UniqueFileName(name, folder)),
                TextWord(base::file::PathComponents_t(glo::DecodeUri(url)).BaseExtension()));
}

// Words one count in four ways, in the order the table at the end gives. The count is read as 64
// bits, so sizes past 4294967295 bytes fit as well.
void FileSize(const Arguments_t& arguments, Answer_t& answer) {
    const auto bytes = NumberOf<std::uint64_t>(arguments[0]);
    answer.Line(TextWord(win::FileSizeString(bytes, win::FileSizeBase1000)),
                TextWord(win::FileSizeString(bytes, win::FileSizeBase1024)),
                TextWord(win::SizeStrForBytes(bytes)), TextWord(base::file::FileSizeString(bytes)));
}

// Turns each callback into one line of the answer at the moment it arrives, so the lines stand in
// the order of delivery. It implements both protocols, so FileWatch can hand the same object to
// either kind of watcher. It keeps only a pointer to the answer, which must therefore outlive it.
class Reporter_t : public WINFileWatcherProtocol, public WINFolderWatcherProtocol {
public:
    explicit Reporter_t(Answer_t& answer) : mAnswer(&answer) {}
    void fileModified(WINFileWatcher&, const std::wstring& path) override {
        mAnswer->Line("modified", TextWord(path));
    }
    void fileRemoved(WINFileWatcher&, const std::wstring& path) override {
        mAnswer->Line("removed", TextWord(path));
    }
    // Only the new path is answered; the old one is the unnamed parameter.
    void fileRenamed(WINFileWatcher&, const std::wstring&, const std::wstring& toPath) override {
        mAnswer->Line("renamed", TextWord(toPath));
    }
    void fileAdded(WINFileWatcher&, const std::wstring& path) override {
        mAnswer->Line("added", TextWord(path));
    }
    void folderContentsChanged(WINFolderWatcher& watcher) override {
        mAnswer->Line("contents", TextWord(watcher.path()));
    }
    void folderMoved(WINFolderWatcher&, const std::wstring& toLocation) override {
        mAnswer->Line("moved", TextWord(toLocation));
    }

private:
    Answer_t* mAnswer;
};

// The kind of watcher depends on what the path is at the start: a folder gets a folder watcher,
// and everything else, a path that does not exist included, gets a file watcher. The main loop
// then runs for the given time with the watcher held in a local. The reporter is declared before
// either watcher, so it is destroyed after that local and the pointer given to the watcher stays
// good for the local's whole life.
void FileWatch(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring path = TextOf(arguments[0]);
    const std::chrono::milliseconds time(NumberOf<unsigned int>(arguments[1]));
    Reporter_t reporter(answer);
    if (win::DirectoryExists(path)) {
        const WINFolderWatcher watcher(&reporter, path);
        plat::RunLoop::Main().RunFor(time);
    } else {
        const auto watcher = WINFileWatcher::initGCDEventsMonitorWithDelegate(&reporter, {path});
        plat::RunLoop::Main().RunFor(time);
    }
}

// Collects the counts it is told in one text with a blank between them: 4096 and then 100 give
// "4096 100". The blank is left out before the first, so no calls leave the text empty.
class BlockSizes_t : public win::BytesProcessedIntf_t {
public:
    void BytesProcessed(unsigned long long count) override {
        words += (words.empty() ? "" : " ") + NumberWord(count);
    }
    std::string words;
};

void Md5File(const Arguments_t& arguments, Answer_t& answer) {
    BlockSizes_t sizes;
    thr::CancelRequestedFunctor_t never;
    // The sum is made in a statement of its own because it fills sizes on the way. Inside the call
    // of Line the order in which arguments are evaluated is not fixed, and sizes.words could be
    // read while still empty.
    const std::wstring digest = win::CreateMD5Sum(TextOf(arguments[0]), sizes, never);
    answer.Line(TextWord(digest), sizes.words);
}

void Md5Rot13(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(win::Rotate13AndCreateMD5Sum(TextOf(arguments[0]))));
}

// Reads every NAME=TEXT word before the transformation starts, so a word without "=" throws while
// the target is still untouched. The sheet comes first on the command line but third in the call,
// where it is passed as a file URL.
void XsltRun(const Arguments_t& arguments, Answer_t& answer) {
    glo::XsltParameters_t parameters;
    for (std::size_t i = 3; i < arguments.size(); ++i) {
        const std::wstring word = TextOf(arguments[i]);
        // The first "=" divides the word, so "a=b=c" sets a to "b=c" and "a=" sets a to an empty
        // text.
        const auto equals = word.find(L'=');
        if (equals == word.npos) {
            throw WrongArguments_t();
        }
        parameters[word.substr(0, equals)] = word.substr(equals + 1);
    }
    glo::TransformXmlFile(TextOf(arguments[1]), TextOf(arguments[2]),
                          glo::FileUrl(TextOf(arguments[0])), parameters);
    answer.Ok();
}

// One path is both source and target here. The sheet's name stays in a local so that the pointer
// from c_str() holds for the whole call.
void XsltReplace(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring sheet = TextOf(arguments[0]);
    glo::TransformXmlFile(TextOf(arguments[1]), glo::XsltSheet_t(L"", sheet.c_str()));
    answer.Ok();
}

// Each row holds the words of the verb, its arguments, what it answers, and the function to run.
// The functions index their required arguments without looking at the count and test size() only
// for those in square brackets, so the required ones must be there before a function is called. A
// function without a row here cannot be reached through FileVerbs.
constexpr Verb_t cVerbs[] = {
    {"file copy", "FROM TO", "true or false", FileCopy},
    {"file move", "FROM TO", "true or false", FileMove},
    {"file remove", "PATH", "true, or false when nothing is there; a folder with all it holds",
     FileRemove},
    {"file find", "PATTERN", "a line an entry: name, file or folder, size, time", FileFind},
    {"file search", "FOLDER DEPTH [.EXT]", "paths of the files below", FileSearch},
    {"file unique", "FOLDER NAME", "free names by the rules of win, base::file and file URLs",
     FileUnique},
    {"file size", "NUMBER",
     "so many bytes in words: win from 1000, from 1024, SizeStrForBytes, base::file", FileSize},
    {"file watch", "PATH MS", "a line a change seen meanwhile: kind, path", FileWatch},
    {"md5 file", "PATH", "digest, and the sizes of the blocks read", Md5File},
    {"md5 rot13", "TEXT", "digest of the turned text", Md5Rot13},
    {"xslt run", "SHEET FROM TO [NAME=TEXT…]", "ok; SHEET is a path", XsltRun},
    {"xslt replace", "SHEET PATH", "ok; in place; SHEET is a resource", XsltReplace},
};

}  // namespace

// The span refers to a table with static storage, so it stays valid for as long as the program
// runs.
std::span<const Verb_t> FileVerbs() {
    return cVerbs;
}

}  // namespace probe
