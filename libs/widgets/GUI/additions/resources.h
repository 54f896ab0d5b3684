#pragma once

#include <QPixmap>
#include <QString>

namespace gui {

// A text in the user's language.
QString localizedText(const char* table, const char* key);

// The picture NAME.png of the top resource folder; null when there is none.
QPixmap imageNamed(const QString& name);

}  // namespace gui
