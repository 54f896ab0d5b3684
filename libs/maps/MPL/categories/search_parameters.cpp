/*
 * Answers questions about a choice of category and subcategory by finding the nodes below the root
 * and passing the work to them. The public calls take plain numbers, turn them into ids and look
 * up the category, which must exist unless the call checks for it. The engine's filters take the
 * same path and differ only in which member of the node they run. One shared tree is built on
 * first use, and a flag read at that moment decides its kind.
 */
#include "MPL/categories/search_parameters.h"

#include <atomic>

#include "base/except.h"

namespace mpl {
namespace {

constexpr std::uint16_t cLastPointType = 330;

// Constant initialization sets the flag before any constructor of a static object runs, so none of
// them can have its setting overwritten.
constinit std::atomic<bool> sUsesMarineTree = false;

// The number need not be a named id. A negative one wraps to a very large id: -1 becomes
// 4294967295.
Items_t IdOf(int number) {
    return static_cast<Items_t>(number);
}

}  // namespace

// The root has no label and starts without children, which derived constructors add. It must be
// enabled, or its lists would stay empty.
SearchParameters_t::SearchParameters_t()
    : mRoot(gcRootItem, {}, {}, {}, true, true, ItemComponent_t::ItemType_t::Both,
            ItemClass_t::Points) {}

bool SearchParameters_t::ValidateTypes(int category, int subcategory,
                                       const ItemFilterFunctorIntf_t& accepts) const {
    const ItemComponent_t* node = mRoot.Child(IdOf(category));
    // The subcategory is looked up only below a composite. For a leaf it is still put to `accepts`
    // in the end.
    if (node == nullptr || (node->Composite() && !node->Composite()->Child(IdOf(subcategory)))) {
        return false;
    }
    return accepts(IdOf(category)) && accepts(IdOf(subcategory));
}

void SearchParameters_t::GetSearchLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    mRoot.GetSearchLabels(fixed, sorted);
}

void SearchParameters_t::GetSubtypeSearchLabels(int category, ItemLabels_t& fixed,
                                                ItemLabels_t& sorted) const {
    // A category that is a leaf appends nothing.
    Category(category).GetSearchLabels(fixed, sorted);
}

void SearchParameters_t::GetDisplayFilterLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const {
    mRoot.GetDisplayFilterLabels(fixed, sorted);
}

void SearchParameters_t::GetSubtypeDisplayFilterLabels(int category, ItemLabels_t& fixed,
                                                       ItemLabels_t& sorted) const {
    Category(category).GetDisplayFilterLabels(fixed, sorted);
}

std::wstring SearchParameters_t::FindLabel(Items_t id) const {
    std::wstring label;
    mRoot.FindLabel(id, label);
    return label;
}

std::ptrdiff_t SearchParameters_t::GetTypeSelectionIndex(
    int category, const ItemFilterFunctorIntf_t& isShown) const {
    return mRoot.Distance(Category(category), isShown);
}

std::ptrdiff_t SearchParameters_t::GetSubtypeSelectionIndex(
    int category, int subcategory, const ItemFilterFunctorIntf_t& isShown) const {
    const ItemComposite_t* parent = Category(category).Composite();
    if (parent == nullptr) {
        return 0;
    }
    const ItemComponent_t* child = parent->Child(IdOf(subcategory));
    // Stricter than GetSubtypeComponent(): an unknown subcategory is a mistake here, as it has no
    // place in the list.
    base::Assert(child != nullptr);
    return parent->Distance(*child, isShown);
}

int SearchParameters_t::GetFirstSubtypeIndex(int category) const {
    const ItemComposite_t* parent = Category(category).Composite();
    // The first child is the one with the lowest id, 252 for Fuel (230). A composite category must
    // have at least one child.
    return parent != nullptr ? parent->Children().begin()->first : gcNoItem;
}

const ItemComponent_t* SearchParameters_t::GetSubtypeComponent(int category,
                                                               int subcategory) const {
    const ItemComposite_t* parent = Category(category).Composite();
    if (parent == nullptr) {
        return &Category(category);
    }
    const ItemComponent_t* child = parent->Child(IdOf(subcategory));
    // Falls back to the first child, so an outdated subcategory widens the choice to the whole
    // category and the result is not null.
    return child != nullptr ? child : parent->Children().begin()->second;
}

std::set<Items_t> SearchParameters_t::GetItems(std::uint16_t type, std::uint32_t subtypes) const {
    std::set<Items_t> ids;
    mRoot.GetItems(type, subtypes, ids);
    return ids;
}

const ItemComponent_t& SearchParameters_t::Category(int category) const {
    const ItemComponent_t* node = mRoot.Child(IdOf(category));
    base::Assert(node != nullptr);
    return *node;
}

bool MdbSearchParameters_t::ValidateTypes(int category, int subcategory,
                                          const ItemFilterFunctorIntf_t& accepts) const {
    // Compared as signed numbers, so negative values are turned down along with the root and all
    // ids below it.
    return category > int{gcRootItem} &&
           SearchParameters_t::ValidateTypes(category, subcategory, accepts);
}

Filter_t MdbSearchParameters_t::GenerateFindFilter(int category, int subcategory) const {
    return GenerateFilter(category, subcategory, &ItemComponent_t::GenerateMdbSearchFilter);
}

Filter_t MdbSearchParameters_t::GenerateDisplayFilter(int category, int subcategory) const {
    return GenerateFilter(category, subcategory, &ItemComponent_t::GenerateMdbDisplayFilter);
}

glo::Optional_t<unsigned int> MdbSearchParameters_t::GenerateFilterMask(int category,
                                                                        int subcategory) const {
    // Other categories return before any lookup, so here even an unknown one is no mistake.
    if (IdOf(category) != gcOffshoreMarineServices) {
        return {};
    }
    return GetSubtypeComponent(category, subcategory)->GenerateFilterMask();
}

// `generate` names a virtual member, so the call still reaches the version of the leaf or
// composite that was found.
Filter_t MdbSearchParameters_t::GenerateFilter(int category, int subcategory,
                                               void (ItemComponent_t::*generate)(Filter_t&)
                                                   const) const {
    // Takes all types from 1 to 330, both included, without visiting the nodes. The subcategory is
    // ignored, and searches and the display get the same filter.
    if (IdOf(category) == gcAllPointsOfInterest) {
        return {Filter_t::Inclusive, 1, cLastPointType};
    }
    Filter_t filter(Filter_t::Inclusive);
    (GetSubtypeComponent(category, subcategory)->*generate)(filter);
    return filter;
}

const MdbSearchParameters_t& MdbSearchParameters() {
    // The static is initialized once, even when threads race for it. The object is never deleted,
    // so destructors that run at exit can still use the tree.
    static const MdbSearchParameters_t& tree =
        sUsesMarineTree ? *new MarineSearchParameters_t : *new OutdoorSearchParameters_t;
    return tree;
}

void AppUsesMarineSearchParameters() {
    // Has no effect on a tree that already exists. Nothing here clears the flag again.
    sUsesMarineTree = true;
}

bool DoesAppUseMarineSearchParameters() {
    // Reports what was asked for, which after a late request differs from the kind of tree in use.
    return sUsesMarineTree;
}

}  // namespace mpl
