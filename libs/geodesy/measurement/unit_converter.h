#pragma once

#include <optional>
#include <string>
#include <vector>

namespace measurement {

// How numbers in a unit become base values.
struct Scale_t {
    double factor = 1;          // base units in one of these
    double offset = 0;          // what this unit shows for a base value of 0
    bool isSlopeAngle = false;  // degrees for a base value that is rise to run

    double ToValue(double number) const;
    double FromValue(double value) const;
};

struct Unit_t {
    const char* suffixKey;  // of the text that follows a number, in the table "measurement"; or ""
    Scale_t scale;
};

// Turns the values of a quantity into numbers and texts in the units that somebody chose, and back.
//
// Each quantity has one base unit (converter_table.h names them). A choice has a minor and a major
// unit, such as metres and kilometres, or twice the same. The major unit is used from the
// transition value on, which is given in the base unit.
//
// With `isFixed`, texts have the given number of decimals. Where none is given it is one for
// numbers in the major unit that round to less than the decimal threshold, and none for others.
// Without it they have up to six digits in all. The decimal point is always a point.
class UnitConverter_t {
public:
    using Precision_t = std::optional<int>;

    UnitConverter_t(const Unit_t& minor, const Unit_t& major, double transition,
                    int decimalThreshold);

    // Number, blank and suffix. The unit goes by the size of the value, whatever its sign.
    std::wstring AsString(double value, bool isFixed = true, Precision_t precision = {}) const;
    // The number without a suffix. ToMajorString() and ToMinorString() take a base value, the other
    // two a number in that unit.
    std::wstring ToMajorString(double value, bool isFixed = true, Precision_t precision = {}) const;
    std::wstring ToMinorString(double value, bool isFixed = true, Precision_t precision = {}) const;
    std::wstring MajorToString(double number, bool isFixed = true,
                               Precision_t precision = {}) const;
    std::wstring MinorToString(double number, bool isFixed = true,
                               Precision_t precision = {}) const;
    const std::wstring& MajorSuffix() const { return mMajorSuffix; }
    const std::wstring& MinorSuffix() const { return mMinorSuffix; }

    // The base value of what somebody typed. Throws base::except::InvalidUserInput_t with a message
    // for that person when it is not a number, or when anything follows the number.
    double FromMajorString(const std::wstring& text) const;
    double FromMinorString(const std::wstring& text) const;

    double MajorToValue(double number) const { return mMajor.ToValue(number); }
    double MinorToValue(double number) const { return mMinor.ToValue(number); }
    double ValueToMajor(double value) const { return mMajor.FromValue(value); }
    double ValueToMinor(double value) const { return mMinor.FromValue(value); }

    // Puts a series into one unit, and tells whether it is the major one: the largest value
    // decides. A series without values ends the process.
    bool ValueRangeToUnits(const std::vector<double>& values, std::vector<double>& numbers) const;

    // Unlike AsString() this looks at the sign: negative values are never major.
    bool IsMajor(double value) const { return value > mTransition; }
    double MajorMinorTransition() const { return mTransition; }
    int Precision(double majorNumber) const;  // decimals, 0 or 1

private:
    Scale_t mMinor;
    Scale_t mMajor;
    std::wstring mMinorSuffix;
    std::wstring mMajorSuffix;
    double mTransition;
    int mDecimalThreshold;
};

}  // namespace measurement
