#include "AFX/formatted_field.h"

#include <QApplication>
#include <QFocusEvent>

namespace afx {

QValidator::State FormatterValidator_t::validate(QString& text, int& cursor) const {
    QString beforeCursor = text.left(cursor);
    if (!mFormatter.isPartialStringValid(text)) {
        mFormatter.isPartialStringValid(beforeCursor);
        cursor = static_cast<int>(beforeCursor.size());
        QApplication::beep();
    }
    return Acceptable;
}

FormattedField_t::FormattedField_t(std::unique_ptr<AFXGenericFormatter> formatter, QWidget* parent)
    : QLineEdit(parent), mFormatter(std::move(formatter)), mValidator(*mFormatter) {
    connect(this, &QLineEdit::returnPressed, &mValidator, [this] { commit(); });
    connect(this, &QLineEdit::textChanged, &mValidator, [this] { mIsEdited = true; });
}

void FormattedField_t::setObjectValue(Value_t value) {
    mValue = value;
    // Also while it is edited, since the unit to edit in is the one last shown.
    const QString shown = value ? mFormatter->stringForObjectValue(*value) : QString();
    setValidator(nullptr);
    setText(value && hasFocus() ? mFormatter->editingStringForObjectValue(*value) : shown);
    mIsEdited = false;
    if (hasFocus()) {
        setValidator(&mValidator);
    }
}

void FormattedField_t::focusInEvent(QFocusEvent* event) {
    if (event->reason() != Qt::PopupFocusReason) {
        setObjectValue(mValue);
    }
    QLineEdit::focusInEvent(event);
}

void FormattedField_t::focusOutEvent(QFocusEvent* event) {
    if (event->reason() != Qt::PopupFocusReason) {
        commit();
    }
    QLineEdit::focusOutEvent(event);
}

void FormattedField_t::commit() {
    const Value_t typed = mIsEdited ? mFormatter->getObjectValue(text()) : mValue;
    // Where people write a decimal comma, "1,234.5" has got two points while it was typed.
    const bool isUnclear = QLocale().decimalPoint() != "." && text().count('.') > 1;
    setObjectValue((typed && !isUnclear) || text().isEmpty() ? typed : mValue);
}

}  // namespace afx
