#pragma once

#include <memory>
#include <string>
#include <utility>

#include "BIN/istream.h"
#include "DOC/document.h"
#include "GLO/smart_ptr.h"

namespace bin {
class ifstream;
}

namespace doc {

// Reads a binary document of the user's data: a header, then records.
//
// It checks neither the magic number nor the versions: whoever opens a document decides what to do
// with one that is of another kind, or too new. A file that is missing, or ends inside its header,
// leaves the magic number 0 and a failed stream. One that holds something else throws
// InvalidRecordTypeException_t.
class Input_t : public Document_t, public glo::NonCopyable_t {
public:
    // Reads the header. For the flag see DistrustsMarks().
    Input_t(bin::istream& in, bool distrustsMarks);
    Input_t(const std::wstring& path, bool distrustsMarks);
    // For a record inside a document: its content, read with the header of the whole.
    Input_t(bin::istream& in, const Input_t& document);
    // For a record outside of any document.
    Input_t(bin::istream& in, const Info_t& info, bool distrustsMarks, const std::wstring& folder);
    ~Input_t();

    bin::istream& Stream() { return mStream; }

    // Whether something could not be read. Taking the last byte is no failure.
    bool Failed() const { return mStream.fail(); }
    // For a value that was read and makes no sense. All later reads do nothing.
    void Fail() { mStream.setstate(bin::ios::badbit); }
    // The last step of a reader: what it has read replaces the target, unless the stream failed.
    template <typename Value, typename Target>
    void Deliver(Value&& read, Target& target) const {
        if (!Failed()) {
            target = std::forward<Value>(read);
        }
    }

    // Whether records must recompute their derived values instead of trusting the stored ones.
    bool DistrustsMarks() const { return mDistrustsMarks; }

private:
    bool mDistrustsMarks;
    std::unique_ptr<bin::ifstream> mFile;
    bin::istream& mStream;
};

template <PlainValue_t Value>
Input_t& operator>>(Input_t& in, Value& value) {
    in.Stream() >> value;
    return in;
}

template <typename Record>
requires requires(Record& record, Input_t& in) {
    record.Read(in);
}
Input_t& operator>>(Input_t& in, Record& record) {
    record.Read(in);
    return in;
}

}  // namespace doc
