#pragma once

#include <QColor>
#include <QString>
#include <vector>

#include "base/color.h"

class QAbstractButton;
class QLabel;
class QLineEdit;
class QPixmap;

// Small services that Qt's own widgets don't have.
namespace gui {

QColor colorWithGraphicsColor(const base::graphics::Color_t& color);
// Of colours in RGB. Any other kind is logged and comes as black.
base::graphics::Color_t graphicsColor(const QColor& color);

// Texts for labels that show rich text. What the text holds of HTML itself is shown as it stands.
// The link is one only when the address leads to a page; a look-alike opens nothing.
QString hyperlinkWithURL(const QString& address, const QString& text);
QString attributedStringToMimicHyperLink(const QString& text);

void updateTitleColor(QAbstractButton& button, const base::graphics::Color_t& color);

// What the user typed between the separators. Neighbouring ones have an empty piece between them;
// an empty field has none at all.
std::vector<QString> stringTokens(const QLineEdit& field, const QString& separators = ",");

// Keeps the label covered by the picture, whose sides are cut off where the shapes differ.
void setAspectFillImage(QLabel& label, const QPixmap& picture);

}  // namespace gui
