/*
 * Implements the nodes of the category tree: leaves hold map types, and composites pass each
 * request on to their children. Lists are built by appending entries to a fixed or a sorted part,
 * and filters by letting each leaf insert its types if it serves that purpose. Composites keep
 * their children in a map ordered by id, and that order decides which match comes first and how
 * the fixed entries stand. Nodes refer to their children by pointer and keep their own label from
 * construction on.
 */
#include "MPL/categories/items.h"

#include <algorithm>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "GLO/text.h"
#include "MPL/search/mdr_filter.h"
#include "WIN/resource.h"
#include "base/except.h"

namespace mpl {
namespace {

// Turns a subtype into a mask: subtype 22 becomes bit 22, 0x400000. The marker 0xFF must be caught
// first, as it is no bit number.
std::uint32_t SubtypesOf(const Category_t& category) {
    return category.subtype == Category_t::cEverySubtype ? FilterElement_t::gcAllSubtypes
                                                         : FilterElement_t::BitOf(category.subtype);
}

void InsertTypes(const std::vector<Category_t>& categories, Filter_t& filter) {
    for (const Category_t& category : categories) {
        FilterElement_t element = FilterElement_t::Whole(category.type);
        element.subtypes = SubtypesOf(category);
        filter.insert(element);
    }
}

// The first leaf that has the type: the category itself, or one of its children.
const ItemLeaf_t* FindLeaf(const ItemComponent_t& category, std::uint16_t type,
                           std::uint8_t subtype, Items_t subcategory) {
    // An All id lifts the test on the leaf's id, but type and subtype must still match.
    const bool takesAny =
        subcategory == gcNoItem || (subcategory >= gcFirstAllItem && subcategory <= gcLastAllItem);
    // Takes null because a child that is itself a composite has no leaf; such a child is passed
    // over, not searched.
    const auto isIt = [&](const ItemLeaf_t* leaf) {
        return leaf != nullptr && (takesAny || leaf->Id() == subcategory) &&
               leaf->Matches(type, subtype);
    };
    if (category.Composite() == nullptr) {
        return isIt(category.Leaf()) ? category.Leaf() : nullptr;
    }
    // Children come by ascending id, so of several matches the lowest id wins.
    for (const auto& [id, child] : category.Composite()->Children()) {
        if (isIt(child->Leaf())) {
            return child->Leaf();
        }
    }
    return nullptr;
}

}  // namespace

bool ItemLabel_t::CompareLabelName_t::operator()(const ItemLabel_t& a, const ItemLabel_t& b) const {
    return glo::CompareNoCase(a.label, b.label) < 0;
}

// The label is read here and kept, so a later change of language does not reach existing nodes.
ItemComponent_t::ItemComponent_t(Items_t id, ItemType_t type, const std::wstring& table,
                                 const std::wstring& key, bool isEnabled, bool isSorted,
                                 ItemClass_t itemClass)
    : mLabel{id,
             table.empty() || key.empty() ? L""
                                          : win::ResourceString(table, key, __FILE__, __LINE__),
             itemClass},
      mType(type),
      mIsEnabled(isEnabled),
      mIsSorted(isSorted) {}

// Reached only for a node that can't have children; calling it is a mistake of the caller.
void ItemComponent_t::Add(const ItemComponent_t& /*child*/) {
    base::Unreachable();
}

void ItemComponent_t::AppendSearchLabel(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    if (mIsEnabled && ServesSearches()) {
        (mIsSorted ? sorted : fixed).push_back(mLabel);
    }
}

void ItemComponent_t::AppendDisplayFilterLabel(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    if (mIsEnabled && ServesDisplay()) {
        (mIsSorted ? sorted : fixed).push_back(mLabel);
    }
}

// Writes the label only on a match, so a composite can hand the same string to one child after
// another.
bool ItemComponent_t::FindLabel(Items_t id, std::wstring& label) const {
    if (id == Id()) {
        label = mLabel.label;
    }
    return id == Id();
}

// Copies the categories, so the caller's array need not outlive the call.
ItemLeaf_t::ItemLeaf_t(Items_t id, const std::wstring& table, const std::wstring& key,
                       std::span<const Category_t> categories, bool isEnabled, bool isSorted,
                       ItemType_t type, ItemClass_t itemClass)
    : ItemComponent_t(id, type, table, key, isEnabled, isSorted, itemClass),
      mCategories(categories.begin(), categories.end()) {}

// A category for every subtype matches whatever is passed. A passed 0xFF matches only such
// categories.
bool ItemLeaf_t::Matches(std::uint16_t type, std::uint8_t subtype) const {
    return std::ranges::any_of(mCategories, [&](const Category_t& category) {
        return category.type == type &&
               (category.subtype == Category_t::cEverySubtype || category.subtype == subtype);
    });
}

void ItemLeaf_t::GenerateMdbSearchFilter(Filter_t& filter) const {
    if (ServesSearches()) {
        InsertTypes(mCategories, filter);
    }
}

void ItemLeaf_t::GenerateMdbDisplayFilter(Filter_t& filter) const {
    if (ServesDisplay()) {
        InsertTypes(mCategories, filter);
    }
}

void ItemLeaf_t::GenerateMdrSearchFilter(MdrFilter_t& filter) const {
    if (!ServesSearches()) {
        return;
    }
    for (const Category_t& category : mCategories) {
        // The cast drops the high byte, so types 0x10 and 0x110 share one entry and the index
        // can't tell them apart.
        filter.insert({static_cast<std::uint8_t>(category.type), SubtypesOf(category)});
    }
}

// Categories without a mask are skipped, and masks are not combined: the first known one is the
// result.
glo::Optional_t<unsigned int> ItemLeaf_t::GenerateFilterMask() const {
    for (const Category_t& category : mCategories) {
        if (ServesSearches() && category.mask.IsKnown()) {
            return category.mask;
        }
    }
    return {};
}

glo::Optional_t<Items_t> ItemLeaf_t::GetItem(std::uint16_t type, std::uint32_t subtypes) const {
    for (const Category_t& category : mCategories) {
        // The marker is tested apart from the mask, so a category for every subtype matches even
        // when `subtypes` is 0.
        if (category.type == type && (category.subtype == Category_t::cEverySubtype ||
                                      (SubtypesOf(category) & subtypes) != 0)) {
            return Id();
        }
    }
    return {};
}

// Keeps pointers into `leaves`, so unlike the categories of a leaf that array must stay in place
// as long as this node.
ItemComposite_t::ItemComposite_t(Items_t id, const std::wstring& table, const std::wstring& key,
                                 std::span<const ItemLeaf_t> leaves, bool isEnabled, bool isSorted,
                                 ItemType_t type, ItemClass_t itemClass)
    : ItemComponent_t(id, type, table, key, isEnabled, isSorted, itemClass) {
    for (const ItemLeaf_t& leaf : leaves) {
        ItemComposite_t::Add(leaf);
    }
}

void ItemComposite_t::Add(const ItemComponent_t& child) {
    // emplace() leaves an existing entry alone. To replace a child, call Remove() first.
    mChildren.emplace(child.Id(), &child);
}

const ItemComponent_t* ItemComposite_t::Child(Items_t id) const {
    const auto found = mChildren.find(id);
    return found != mChildren.end() ? found->second : nullptr;
}

std::ptrdiff_t ItemComposite_t::Distance(const ItemComponent_t& child,
                                         const ItemFilterFunctorIntf_t& isShown) const {
    base::Assert(mChildren.contains(child.Id()));
    ItemLabels_t fixed, sorted;
    for (const auto& [id, other] : mChildren) {
        other->AppendSearchLabel(fixed, sorted);
    }
    if (!child.IsSorted()) {
        // The binary search needs ascending ids, which the order of the map gives. Fixed entries
        // are counted without asking `isShown`.
        return std::ranges::lower_bound(fixed, child.Id(), {}, &ItemLabel_t::id) - fixed.begin();
    }
    std::erase_if(sorted, [&](const ItemLabel_t& entry) { return !isShown(entry.id); });
    // Must order labels as the caller does, or the index points to another entry. Equal labels
    // keep the order of their ids.
    std::ranges::stable_sort(sorted, ItemLabel_t::CompareLabelName_t());
    const auto found = std::ranges::find_if(sorted, ItemLabel_t::CompareLabelEnum_t{child.Id()});
    // Fails for a sorted child that is hidden, not enabled or only for the display, since it has
    // no place in the list.
    base::Assert(found != sorted.end());
    // With one fixed entry and two sorted ones before the child, the result is 1 + 2 = 3.
    return std::ssize(fixed) + (found - sorted.begin());
}

void ItemComposite_t::GetTypeStrings(std::uint16_t type, std::uint8_t subtype,
                                     std::wstring& category, std::wstring& subcategory) const {
    for (const auto& [id, child] : mChildren) {
        if (const ItemLeaf_t* leaf = FindLeaf(*child, type, subtype, gcNoItem)) {
            category = child->Label().label;
            // FindLeaf() returns the child itself when the category is a leaf, and then there is
            // no subcategory to name.
            subcategory = leaf != child ? leaf->Label().label : L"";
            return;
        }
    }
}

bool ItemComposite_t::MatchTypes(std::uint16_t type, std::uint8_t subtype, Items_t category,
                                 Items_t subcategory) const {
    const ItemComponent_t* child = Child(category);
    // A category that is not a child gives false here; it is not treated as a mistake.
    return child != nullptr && FindLeaf(*child, type, subtype, subcategory) != nullptr;
}

void ItemComposite_t::GetSearchLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    // A composite that is not enabled hides its children's entries too, even those that are
    // enabled.
    if (!IsEnabled()) {
        return;
    }
    for (const auto& [id, child] : mChildren) {
        child->AppendSearchLabel(fixed, sorted);
    }
}

void ItemComposite_t::GetDisplayFilterLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    if (!IsEnabled()) {
        return;
    }
    for (const auto& [id, child] : mChildren) {
        child->AppendDisplayFilterLabel(fixed, sorted);
    }
}

bool ItemComposite_t::FindLabel(Items_t id, std::wstring& label) const {
    // Looks at this node first, then depth first through the children, and stops at the first
    // match.
    return ItemComponent_t::FindLabel(id, label) ||
           std::ranges::any_of(
               mChildren, [&](const auto& child) { return child.second->FindLabel(id, label); });
}

void ItemComposite_t::GenerateMdbSearchFilter(Filter_t& filter) const {
    // The composite's own type is not consulted; each leaf below decides whether it takes part.
    for (const auto& [id, child] : mChildren) {
        child->GenerateMdbSearchFilter(filter);
    }
}

void ItemComposite_t::GenerateMdbDisplayFilter(Filter_t& filter) const {
    for (const auto& [id, child] : mChildren) {
        child->GenerateMdbDisplayFilter(filter);
    }
}

void ItemComposite_t::GenerateMdrSearchFilter(MdrFilter_t& filter) const {
    for (const auto& [id, child] : mChildren) {
        child->GenerateMdrSearchFilter(filter);
    }
}

void ItemComposite_t::GetItems(std::uint16_t type, std::uint32_t subtypes,
                               std::set<Items_t>& ids) const {
    for (const auto& [id, child] : mChildren) {
        child->GetItems(type, subtypes, ids);
        // Only leaves answer GetItem(), so composites add nothing here and rely on the call above.
        if (child->GetItem(type, subtypes).IsKnown()) {
            // Leaf 352 in 230 adds both ids. Leaf 227 right below the root is named twice, which
            // the set reduces to one.
            ids.insert({id, Id() != gcRootItem ? Id() : id});
        }
    }
}

}  // namespace mpl

namespace bin {

ostream& operator<<(ostream& out, mpl::Items_t id) {
    // Without the cast this operator would call itself.
    return out << static_cast<std::uint32_t>(id);
}

istream& operator>>(istream& in, mpl::Items_t& id) {
    // Reads into a local first, so a failed read can't touch `id`.
    if (std::uint32_t stored = 0; !(in >> stored).fail()) {
        id = mpl::Items_t{stored};
    }
    return in;
}

}  // namespace bin
