// Builds the nodes of the two trees from their tables.

#include <algorithm>
#include <deque>

#include "MPL/categories/search_parameters.h"
#include "MPL/categories/tree_tables.h"
#include "MPL/type_list.h"

namespace mpl {
namespace {

using namespace tree_tables;

constexpr wchar_t cTable[] = L"mpl";
constexpr wchar_t cKeyOfAll[] = L"IDS_MPL_374";

// A type without subtypes gives one entry with cEverySubtype. Otherwise each type is paired with
// each subtype of its group, so two types with three subtypes give six entries. A mask of 0 in the
// table means none, and is passed on as an empty optional.
std::vector<Category_t> CategoriesOf(const LeafRow_t& row) {
    const auto mask = row.mask != 0 ? glo::Optional_t<unsigned int>(row.mask) : std::nullopt;
    std::vector<Category_t> categories;
    for (const auto& [types, subtypes] : TypesIn(row.types)) {
        for (const std::uint16_t type : types) {
            if (subtypes.empty()) {
                categories.push_back({type, Category_t::cEverySubtype, mask});
            }
            for (const std::uint8_t subtype : subtypes) {
                categories.push_back({type, subtype, mask});
            }
        }
    }
    return categories;
}

// Widens char by char, which is enough only because the keys are plain ASCII.
std::wstring Wide(std::string_view key) {
    return {key.begin(), key.end()};
}

ItemLeaf_t MakeLeaf(const LeafRow_t& row, Use_t use) {
    const bool isSorted = row.id != gcAllPointsOfInterest;
    return {Items_t{row.id}, cTable,   Wide(row.key), CategoriesOf(row), true,
            isSorted,        use.type, use.itemClass};
}

// Walks the usual leaves, so a changed leaf keeps its position, and a change whose id no leaf has
// is ignored. For the marine category 234 the change of leaf 343 has no types, so seven of the
// eight leaves of cOther remain.
std::vector<ItemLeaf_t> MakeLeaves(const CategoryRow_t& category) {
    std::vector<ItemLeaf_t> leaves;
    for (const LeafRow_t& usual : category.leaves) {
        const auto change = std::ranges::find(category.changes, usual.id, &LeafRow_t::id);
        if (const LeafRow_t& row = change != category.changes.end() ? *change : usual;
            !row.types.empty()) {
            leaves.push_back(MakeLeaf(row, category.use));
        }
    }
    return leaves;
}

// Owns the nodes of some categories.
class Nodes_t {
public:
    explicit Nodes_t(std::span<const CategoryRow_t> rows) {
        for (const CategoryRow_t& row : rows) {
            AddCategory(row);
        }
    }
    Nodes_t(const Nodes_t&) = delete;

    // In the place of those that it has of the same ids.
    void HangUnder(ItemComposite_t& root) const {
        for (const ItemComposite_t& category : mCategories) {
            root.Remove(category.Id());
            root.Add(category);
        }
    }

private:
    // The leaves are made with the row's own type, while the category and its All node may be
    // narrowed to Search.
    void AddCategory(const CategoryRow_t& row) {
        const std::vector<ItemLeaf_t>& leaves = mLeaves.emplace_back(MakeLeaves(row));
        const auto type = row.isSearchOnly ? ItemComponent_t::ItemType_t::Search : row.use.type;
        ItemComposite_t& category = mCategories.emplace_back(
            Items_t{row.id}, cTable, Wide(row.key), leaves, true, true, type, row.use.itemClass);
        // The All node covers the same leaves as its category. Offshore services have gcNoItem
        // here, since leaf 271 already plays that part.
        if (row.allId != gcNoItem) {
            category.Add(mAllNodes.emplace_back(Items_t{row.allId}, cTable, cKeyOfAll, leaves, true,
                                                row.isSearchOnly, type, row.use.itemClass));
        }
    }

    // Deques, because growing at the end does not move the elements they hold: references to
    // earlier nodes and leaf lists stay valid while more rows are added.
    std::deque<std::vector<ItemLeaf_t>> mLeaves;
    std::deque<ItemComposite_t> mCategories, mAllNodes;
};

std::vector<ItemLeaf_t> MakeTopLeaves() {
    std::vector<ItemLeaf_t> leaves;
    for (const auto& [use, leaf] : cTopLeaves) {
        leaves.push_back(MakeLeaf(leaf, use));
    }
    return leaves;
}

}  // namespace

OutdoorSearchParameters_t::OutdoorSearchParameters_t() {
    // Built once, on first use, and shared by all later objects. They are never deleted, so they
    // also outlast any tree that is destroyed at program exit.
    static const Nodes_t& categories = *new Nodes_t(cOutdoorCategories);
    static const auto& leaves = *new std::vector(MakeTopLeaves());
    categories.HangUnder(mRoot);
    for (const ItemLeaf_t& leaf : leaves) {
        mRoot.Add(leaf);
    }
}

MarineSearchParameters_t::MarineSearchParameters_t() {
    static const Nodes_t& categories = *new Nodes_t(cMarineCategories);
    // Ids 226 and 234 are also in the outdoor table; HangUnder() removes a node of the same id
    // first, so the marine version replaces it.
    categories.HangUnder(mRoot);
}

}  // namespace mpl
