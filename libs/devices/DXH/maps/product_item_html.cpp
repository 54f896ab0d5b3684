/*
 * Turns one map item into the piece of HTML that stands for it on the page. A short-lived writer
 * opens a block whose class tells the state, adds a drop-down list or a check box, and then the
 * name and the descriptions. The item's number goes into the ids and the script calls, so items on
 * one page need different numbers.
 */
#include "DXH/impl/map_text.h"
#include "DXH/maps/product_item.h"
#include "plat/markup.h"

namespace mic {

namespace {

using base::string::TextTable_t;

// The word for removing comes from this table and the other options from another, which is why
// Option is told the table.
constexpr TextTable_t cCommonText("crl");

// Names come from devices.
std::wstring Escaped(const std::wstring& text) {
    constexpr std::string_view cApostrophe = "&#39;";
    std::wstring escaped;
    for (const wchar_t letter : text) {
        // The apostrophe is replaced before MarkupFor is asked. Letters for which that gives
        // nothing are copied unchanged.
        const std::string_view markup =
            letter == L'\'' ? cApostrophe : plat::MarkupFor(letter, true);
        if (markup.empty()) {
            escaped += letter;
        } else {
            escaped.append(markup.begin(), markup.end());
        }
    }
    return escaped;
}

// Writes one item. Its style tells what is to become of it. There is a description for each choice,
// and the page shows the one that is named like the style.
class Writer_t {
public:
    // Keeps a reference to the item, which has to outlive the writer. A partial item that came
    // with the device offers no choice and gets a check box.
    Writer_t(const MapProductItem_t& item, std::uint16_t number)
        : mItem(item),
          mNumber(std::to_wstring(number)),
          mId(L"map_" + mNumber),
          mIsChoice(item.IsPartial() && !item.IsPreprogrammed()) {}

    std::wstring Html() const {
        return (mIsChoice ? Choice() : CheckBox()) + L"    <div class='name'>" +
               Escaped(mItem.Name()) + L"</div>\n" + Descriptions() + L"</div>\n";
    }

private:
    using State_t = PartialInstallState_t;

    static constexpr wchar_t cSent[] = L"sent";
    static constexpr wchar_t cUnsent[] = L"unsent";
    static constexpr wchar_t cPartialSent[] = L"partialsent";

    // Being locked comes before all else. For changeable items the result is one of the three
    // constants, which Description relies on to find the visible text.
    std::wstring Style() const {
        if (mItem.IsPreprogrammed()) {
            return L"uneditable";
        }
        if (!mItem.IsPartial()) {
            return mItem.IsSelected() ? cSent : cUnsent;
        }
        return mItem.PartialState() == State_t::Remove      ? cUnsent
               : mItem.PartialState() == State_t::LeaveAsIs ? cPartialSent
                                                            : cSent;
    }

    // Leaves the tag open, so that CheckBox can add its click handler. The callers write the
    // closing bracket.
    std::wstring Beginning() const {
        return L"<div id='" + mId + L"' class='map_item " + Style() + L"'";
    }

    // The options are not in the order of the enum: their values run 1, 0, 2.
    std::wstring Choice() const {
        return Beginning() + L">\n    <select  id='" + mId +
               L"_select' OnChange=\"SelectionChanged( " + mNumber + L" );\" />\n" +
               Option(State_t::LeaveAsIs, "IDS_MIC_LEAVEASIS", Text) +
               Option(State_t::Remove, "IDS_CRL_REMOVE", cCommonText) +
               Option(State_t::FullInstall, "IDS_MIC_FULLINSTALL", Text) + L"    </select>\n";
    }

    std::wstring Option(State_t state, const char* key, const TextTable_t& text) const {
        return L"        <option value='" + std::to_wstring(static_cast<int>(state)) + L"' " +
               (mItem.PartialState() == state ? L"selected='selected'" : L"") + L">" + text(key) +
               L"</option>\n";
    }

    // The handler sits on the whole block, so a click on the name counts as well. A locked item
    // gets no handler and a disabled box.
    std::wstring CheckBox() const {
        const bool isFixed = mItem.IsPreprogrammed();
        return Beginning() +
               (isFixed ? std::wstring() : L" OnClick=\"ItemClicked( " + mNumber + L" );\"") +
               L" >\n    <input type='checkbox' id='" + mId + L"_check'" +
               (mItem.IsSelected() ? L" checked='checked'" : L"") +
               (isFixed ? L" disabled='disabled'" : L"") + L" />\n";
    }

    std::wstring Descriptions() const {
        // With nothing to switch between, one description is enough. It needs no id and is never
        // hidden.
        if (mItem.IsPreprogrammed()) {
            return L"    <div class='description'>" +
                   mItem.InstallDescString(mItem.IsSelected(), mItem.IsPartial(),
                                           mItem.PartialState()) +
                   L"</div>\n";
        }
        // Both the wish and the state are passed, because InstallDescString uses the wish for
        // whole items and the state for partial ones.
        const std::wstring descriptions = Description(cSent, true, State_t::FullInstall) +
                                          Description(cUnsent, false, State_t::Remove);
        return mIsChoice ? descriptions + Description(cPartialSent, false, State_t::LeaveAsIs)
                         : descriptions;
    }

    // For a selected, changeable whole item with number 3, map_3_sent is visible and map_3_unsent
    // is written but hidden.
    std::wstring Description(const std::wstring& style, bool willInstall, State_t state) const {
        return L"    <div class='description'" +
               std::wstring(style == Style() ? L"" : L" style='display: none;'") + L" id='" + mId +
               L"_" + style + L"'>" +
               mItem.InstallDescString(willInstall, mItem.IsPartial(), state) + L"</div>\n";
    }

    const MapProductItem_t& mItem;
    // Has to be declared before mId, which is built from it; members are initialized in the order
    // of declaration.
    const std::wstring mNumber;
    const std::wstring mId;
    const bool mIsChoice;
};

}  // namespace

std::wstring MapProductItem_t::Html(std::uint16_t number) const {
    return Writer_t(*this, number).Html();
}

}  // namespace mic
