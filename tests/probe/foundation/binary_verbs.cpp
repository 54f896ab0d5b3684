// Values and records as files and devices hold them.
#include "BIN/record.h"
#include "WIN/encoding.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// A span is stored as its seconds, an enumeration as its number.
template <typename Type>
using Stored_t = std::conditional_t<std::is_same_v<Type, glo::TimeSpan_t>, double,
                                    std::conditional_t<std::is_enum_v<Type>, int, Type>>;

// Calls the function with an empty value of the type: `u16`, or `u16*` for a vector.
template <typename Function>
void WithStoredType(const std::string& type, Function function) {
    // The flag counts as 0 or 1 in the length, so the star is cut off where there is one: "u16*"
    // becomes "u16".
    const bool isVector = type.ends_with('*');
    WithType(type.substr(0, type.size() - isVector), [&](auto value) {
        using Value_t = Stored_t<decltype(value)>;
        // Known only at run time, so both branches are compiled for each type; the function must
        // accept the single value as well as the vector.
        if (isVector) {
            function(std::vector<Value_t>());
        } else {
            function(Value_t());
        }
    });
}

void WriteValues(std::span<const std::string> words, bin::ostream& out) {
    // Has to be set before the first value, since it governs how text is turned into bytes.
    out.encodingp(win::Utf8Encoding());
    for (const std::string& word : words) {
        const auto [type, text] = TypeAndValue(word);
        // The value arrives empty and serves to carry the type, which decides how the stream
        // writes it. The named capture gives the lambda an ordinary reference, as a structured
        // binding cannot be captured directly before C++20.
        WithStoredType(type, [&, &text = text](auto value) {
            SetFromWord(text, value);
            out << value;
        });
    }
}

// As many as are there.
void ReadValues(std::span<const std::string> types, bin::istream& in, Arguments_t& words) {
    in.encodingg(win::Utf8Encoding());
    for (const std::string& type : types) {
        WithStoredType(type, [&](auto value) {
            in >> value;
            // Tested after the read, so a value for which the bytes ran out is left out instead of
            // being listed half read.
            if (!in.fail()) {
                words.push_back(type + ":" + WordFrom(value));
            }
        });
    }
}

std::vector<char> ContentOf(const std::string& word) {
    const Bytes_t bytes = BytesOf(word);
    return {bytes.begin(), bytes.end()};
}

void StreamWrite(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream out;
    WriteValues(arguments, out);
    answer.Line(BytesWord(out.str()));
}

void StreamRead(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream in(ContentOf(arguments[0]));
    Arguments_t values;
    ReadValues(std::span(arguments).subspan(1), in, values);
    // The state is wanted first in the answer but is known only after the values are read, hence
    // the insertion at the front.
    values.insert(values.begin(), StateWord(in));
    answer.Line(values);
}

template <typename Record>
void RecordWrite(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring letter = TextOf(arguments[0]);
    // The letter is stored in one byte: é (0xE9) passes, while € (0x20AC) is refused, as the cast
    // would cut it to another letter.
    if (letter.size() != 1 || letter[0] > 0xFF) {
        throw WrongArguments_t();
    }
    Record record(static_cast<char>(letter[0]));
    // A record is itself a stream. The values gather in its payload, and writing the record to the
    // outer stream then puts the frame around them.
    WriteValues(std::span(arguments).subspan(1), record);
    bin::stringstream out;
    out << record;
    answer.Line(BytesWord(out.str()));
}

template <typename Record>
void RecordRead(const Arguments_t& arguments, Answer_t& answer) {
    // Marks a record whose letter was never read. If it is still there after a failed read, not
    // even the start of the frame was found, and the answer is the state alone.
    constexpr char cNoLetter = '\0';
    bin::stringstream in(ContentOf(arguments[0]));
    Record record(cNoLetter);
    in >> record;
    // Taken before the values are read from the payload. Those come from the record's own stream,
    // so running out of them does not show in this state.
    Arguments_t fields = {StateWord(in)};
    if (!in.fail() || record.type != cNoLetter) {  // the frame was there, if not all it promised
        // Without the cast, a letter above 0x7F could be negative as a char and widen to a wrong
        // character.
        fields.push_back(TextWord(std::wstring(1, static_cast<unsigned char>(record.type))));
        fields.push_back(BytesWord(record.str()));
        ReadValues(std::span(arguments).subspan(1), record, fields);
    }
    answer.Line(fields);
}

constexpr Verb_t cVerbs[] = {
    {"stream write", "VALUE…", "the bytes", StreamWrite},
    {"stream read", "BYTES TYPE…", "the stream's state, then the values it could read", StreamRead},
    {"record write", "LETTER VALUE…", "the bytes", RecordWrite<bin::record_t>},
    {"record read", "BYTES TYPE…",
     "state of the outer stream, letter, payload, then the values in it",
     RecordRead<bin::record_t>},
    {"oldrecord write", "LETTER VALUE…", "the bytes, with the short frame",
     RecordWrite<bin::oldrecord_t>},
    {"oldrecord read", "BYTES TYPE…", "as `record read`, with the short frame",
     RecordRead<bin::oldrecord_t>},
};

}  // namespace

std::span<const Verb_t> BinaryVerbs() {
    return cVerbs;
}

}  // namespace probe
