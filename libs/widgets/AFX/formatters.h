#pragma once

#include <QString>
#include <optional>

// Formatters show a stored value as text and read typed text back. Those of quantities ask for the
// user's units at each call. Unless said otherwise they read the number that a text begins with, or
// 0, and clip it to their limits.
namespace afx {

using Value_t = std::optional<double>;

class AFXGenericFormatter {
public:
    AFXGenericFormatter() = default;
    virtual ~AFXGenericFormatter() = default;

    void setDecimalPlaces(unsigned places) { mDecimalPlaces = static_cast<int>(places); }
    void setPrintUnits(bool printUnits) { mPrintUnits = printUnits; }

    virtual QString stringForObjectValue(double value);
    virtual QString editingStringForObjectValue(double value) {
        return stringForObjectValue(value);
    }
    // Reads the text, which must as a whole be a number within the limits.
    virtual Value_t getObjectValue(const QString& text) const;

    // Makes a point of the decimal sign that the user's country writes. False when it had to remove
    // characters that don't belong in a number.
    bool isPartialStringValid(QString& text) const;
    // No value counts as 0, and stays none while that is within the limits.
    Value_t clipToLimits(Value_t value) const;

    Value_t minimum;
    Value_t maximum;

protected:
    AFXGenericFormatter(int decimalPlaces, bool printUnits)
        : mDecimalPlaces(decimalPlaces), mPrintUnits(printUnits) {}
    virtual QString validCharacters() const { return {}; }  // empty for all

    int mDecimalPlaces = 0;
    bool mPrintUnits = true;
};

class AFXDistanceFormatter : public AFXGenericFormatter {
public:
    // By value, it edits and reads in the unit that it last showed. Any other number shows nothing.
    enum UnitSize_t : int { Major = 0, ByValue = 1, Minor = 2 };

    AFXDistanceFormatter() : AFXGenericFormatter(2, true) {}
    void setUnitSizePreference(int preference) { mUnitSizePreference = preference; }

    QString stringForObjectValue(double value) override;
    QString editingStringForObjectValue(double value) override;
    Value_t getObjectValue(const QString& text) const override;
    QString asStringWithoutUnits(double value) const;

private:
    QString validCharacters() const override;
    std::optional<bool> usesMajor() const;

    int mUnitSizePreference = ByValue;
    bool mIsMajor = false;
};

class AFXSpeedFormatter : public AFXGenericFormatter {
public:
    AFXSpeedFormatter() : AFXGenericFormatter(1, true) {}
    QString stringForObjectValue(double value) override;
    QString editingStringForObjectValue(double value) override;
    Value_t getObjectValue(const QString& text) const override;

private:
    QString validCharacters() const override;
};

// Shows the user's unit, but edits and reads the stored one.
class AFXElevationFormatter : public AFXGenericFormatter {
public:
    QString stringForObjectValue(double value) override;
    QString editingStringForObjectValue(double value) override;
};

// A plain number with a sign.
class AFXDistanceFormatterGeo : public AFXGenericFormatter {
public:
    AFXDistanceFormatterGeo() : AFXGenericFormatter(2, false) {}
    Value_t getObjectValue(const QString& text) const override;

private:
    QString validCharacters() const override;
};

// "W122.5000". Reads a sign too. An empty text is 0 whatever the limits.
class AFXLongitudeFormatter : public AFXGenericFormatter {
public:
    AFXLongitudeFormatter() : AFXGenericFormatter(4, false) {}
    QString stringForObjectValue(double value) override;
    Value_t getObjectValue(const QString& text) const override;

private:
    QString validCharacters() const override;
};

// Whole numbers, which stop at the ends of 32 bits.
class AFXIntegerFormatter : public AFXGenericFormatter {
public:
    AFXIntegerFormatter() : AFXGenericFormatter(0, false) {}
    void setDigits(unsigned digits) { mDigits = static_cast<int>(digits); }  // filled with zeros
    QString stringForObjectValue(double value) override;
    Value_t getObjectValue(const QString& text) const override;

private:
    QString validCharacters() const override;

    int mDigits = 2;
};

}  // namespace afx
