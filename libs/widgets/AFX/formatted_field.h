#pragma once

#include <QLineEdit>
#include <QValidator>
#include <memory>

#include "AFX/formatters.h"

namespace afx {

// Removes, with a beep, the characters that the formatter refuses. The formatter must outlive it.
class FormatterValidator_t : public QValidator {
public:
    explicit FormatterValidator_t(const AFXGenericFormatter& formatter) : mFormatter(formatter) {}
    State validate(QString& text, int& cursor) const override;

private:
    const AFXGenericFormatter& mFormatter;
};

// Shows a value through a formatter, and its editing text while it has the keyboard. What was typed
// is read at Return or when the keyboard goes; a value that was not edited keeps all its digits,
// and a text for which the formatter has none leaves the old one.
class FormattedField_t : public QLineEdit {
public:
    explicit FormattedField_t(std::unique_ptr<AFXGenericFormatter> formatter,
                              QWidget* parent = nullptr);

    AFXGenericFormatter& formatter() const { return *mFormatter; }
    Value_t objectValue() const { return mValue; }
    void setObjectValue(Value_t value);

private:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void commit();

    std::unique_ptr<AFXGenericFormatter> mFormatter;
    FormatterValidator_t mValidator;
    Value_t mValue;
    bool mIsEdited = false;
};

}  // namespace afx
