#pragma once

#include <QTableWidget>
#include <string>
#include <vector>

#include "GUI/additions/item_views.h"
#include "firmwalder/window/one_selected.h"

namespace app {

// A table of texts. The first column takes the room that the others leave. Longer texts in it go on
// in a second line; without word wrap they get all the room that they need. Tab leaves it.
class TextTable : public OneSelected<gui::CopiesRows_t<QTableWidget>> {
public:
    TextTable(const char* name, const std::vector<const char*>& columns);
    void addRow(const std::vector<std::wstring>& texts);
    void fitColumns();
    QStringList lines() const;  // "Voices: Success"

protected:
    void resizeEvent(QResizeEvent* event) override;
};

}  // namespace app
