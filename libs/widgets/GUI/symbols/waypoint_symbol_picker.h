#pragma once

#include <QDialog>

#include "UDB/waypoints/symbol.h"
#include "plat/notifications.h"

class QTableWidget;
class QTableWidgetItem;

namespace gui {

// Told how the picker was closed. It may delete the picker only by deleteLater().
class UDBSymbolPickerListener_t {
public:
    virtual ~UDBSymbolPickerListener_t() = default;
    virtual void waypointSymbolSelected() = 0;   // the picker's symbol() is the new one
    virtual void waypointSymbolCancelled() = 0;  // it is still the old one
};

// A sheet on a window that shows the pictures of all waypoint symbols, of which the user chooses
// one. It can be opened again and again, and follows the changes of the user's own.
class UDBWaypointSymbolPicker : public QDialog {
public:
    // For a symbol beyond the last, or below 0, this and setSymbol throw
    // base::except::OutOfRange_t.
    UDBWaypointSymbolPicker(UDBSymbolPickerListener_t& delegate, QWidget* parentWindow,
                            udb::Symbol_t symbol = udb::Symbol_t::BlueFlag);
    ~UDBWaypointSymbolPicker() override;

    // Opens the sheet with the current symbol marked. When one of the user's own pictures can't be
    // read, it throws gdi::InvalidImage_t, and nothing opens.
    void showWindow();

    void setSymbol(udb::Symbol_t symbol);
    udb::Symbol_t symbol() const { return mSymbol; }

private:
    void reject() override;
    void rebuildSymbolList();
    void symbolSelected(const QTableWidgetItem* cell);

    UDBSymbolPickerListener_t& mDelegate;
    QTableWidget* mSymbolMatrix;
    udb::Symbol_t mSymbol;
    plat::Notifications::Id mObserver;
};

}  // namespace gui
