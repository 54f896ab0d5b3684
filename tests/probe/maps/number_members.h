/*
 * Reads and sets the numeric fields of a record by name, with no parser written for each record.
 * NUMBER_MEMBER binds a member pointer into two function templates, one that turns the values into
 * words and one that stores a word, and a table of such rows describes the record. SetNumber
 * splits the word, picks the row and passes on index and number. ElementsOf lets both directions
 * treat a single number and an array alike.
 */
#pragma once

#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "probe/words.h"

// The members of a record that hold numbers, or arrays of them, by name:
//
//     constexpr NumberMember_t<Config_t> cMembers[] = {NUMBER_MEMBER(Config_t, speed)};
//     SetNumber(cMembers, "speed=7", config);
namespace probe {

template <typename Record>
struct NumberMember_t {
    const char* name;
    std::vector<std::string> (*words)(const Record&);
    void (*set)(Record&, const std::string& index, const std::string& number);
};

#define NUMBER_MEMBER(Record, name) \
    { #name, NumberWords < Record, &Record::name>, SetNumberAt < Record, &Record::name> }

// A member of class type must offer data() and size(); anything else becomes a span of one. The
// span points into the record, so writing through it changes the record.
template <typename Member>
auto ElementsOf(Member& member) {
    if constexpr (std::is_class_v<Member>) {
        return std::span(member.data(), member.size());
    } else {
        return std::span(&member, 1);
    }
}

template <typename Record, auto member>
std::vector<std::string> NumberWords(const Record& record) {
    std::vector<std::string> words;
    for (const auto element : ElementsOf(record.*member)) {
        // A bool goes through int so that it is written as a number.
        words.push_back(std::is_same_v<decltype(element), const bool>
                            ? WordFrom(static_cast<int>(element))
                            : WordFrom(element));
    }
    return words;
}

template <typename Record, auto member>
void SetNumberAt(Record& record, const std::string& index, const std::string& number) {
    const auto elements = ElementsOf(record.*member);
    // An index is needed exactly when there is not just one element: an array of three takes .0 to
    // .2, a single number takes none.
    if (index.empty() != (elements.size() == 1)) {
        throw WrongArguments_t();
    }
    auto& element = elements[index.empty() ? 0 : UnsignedOf(index, elements.size() - 1)];
    if constexpr (std::is_same_v<decltype(element), bool&>) {
        element = NumberOf<std::uint8_t>(number) != 0;
    } else {
        SetFromWord(number, element);
    }
}

// `word` is `MEMBER=NUMBER`, or `MEMBER.N=NUMBER` for an array's element.
template <typename Record, std::size_t count>
void SetNumber(const NumberMember_t<Record> (&members)[count], const std::string& word,
               Record& record) {
    const std::size_t equals = word.find('=');
    if (equals == word.npos) {
        throw WrongArguments_t();
    }
    // `speed=7` gives `speed`, no index and `7`; `rates.2=5` gives `rates`, `2` and `5`.
    const std::string target = word.substr(0, equals);
    const std::size_t dot = target.find('.');
    const std::string index = dot == target.npos ? "" : target.substr(dot + 1);
    RowOf(members, target.substr(0, dot)).set(record, index, word.substr(equals + 1));
}

}  // namespace probe
