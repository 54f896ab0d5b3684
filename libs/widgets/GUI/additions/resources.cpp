/*
 * Fetches texts by table and key, and PNG pictures by name, from the program's resources.
 */
#include "GUI/additions/resources.h"

#include "base/resource.h"
#include "plat/bundle.h"

namespace gui {

QString localizedText(const char* table, const char* key) {
    // File and line are those of this call, not of the caller.
    return QString::fromStdWString(base::string::GetWResource(table, key, __FILE__, __LINE__));
}

QPixmap imageNamed(const QString& name) {
    const auto path = plat::Bundle::Main().Resource(name.toStdString() + ".png");
    return path ? QPixmap(QString::fromStdString(*path)) : QPixmap();
}

}  // namespace gui
