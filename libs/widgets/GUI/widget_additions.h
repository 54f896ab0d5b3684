#pragma once

#include <QColor>
#include <QString>
#include <vector>

#include "base/color.h"

class QAbstractButton;
class QFont;
class QLabel;
class QLineEdit;
class QPixmap;

// Small services that Qt's own widgets don't have.
namespace gui {

QColor colorWithGraphicsColor(const base::graphics::Color_t& color);
// The colour, if it is an RGB one. Any other kind is logged and gives black.
base::graphics::Color_t graphicsColor(const QColor& color);

// Rich text for labels; HTML in `text` is escaped. An address without a path gives plain text.
QString hyperlinkWithURL(const QString& address, const QString& text);
// Rich text for labels in which only the given range is the link, in that font.
QString hyperlinkWithURL(const QString& address, const QFont& font, qsizetype first,
                         qsizetype count, const QString& text);
// Looks like a link, but opens nothing.
QString attributedStringToMimicHyperLink(const QString& text);
QString attributedStringToMimicHyperLinkWithSize(double points, const QString& text);

// What a button or a menu item must be given to show this title: it would take a single "&" for the
// mark of a key.
QString textForButton(QString title);
// The title that a button shows.
QString titleOfButton(const QAbstractButton& button);

void updateTitleColor(QAbstractButton& button, const base::graphics::Color_t& color);

// What the user typed between the separators. Neighbouring ones have an empty piece between them;
// an empty field has none at all.
std::vector<QString> stringTokens(const QLineEdit& field, const QString& separators = ",");

// Keeps the label covered by the picture, whose sides are cut off where the shapes differ.
void setAspectFillImage(QLabel& label, const QPixmap& picture);

}  // namespace gui
