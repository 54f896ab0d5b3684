/*
 * Checks the category trees through their public calls, and the filter of the index on its own.
 * The tree tests build their own objects, so they don't depend on which tree the program has
 * chosen. They use the ids, labels and types of the real tables, so a change to those tables can
 * alter the expected numbers. Small helpers reduce labels to ids and supply the caller's accept
 * function.
 */
#include <gmock/gmock.h>

#include <vector>

#include "BIN/stringstream.h"
#include "MPL/categories/search_parameters.h"
#include "MPL/search/mdr_filter.h"

namespace {

using namespace mpl;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int cFuel = 230, cAllFuel = 252, cTruckStop = 352, cConvenience = 357, cBank = 227;

// Hides one id. The default 0 is gcNoItem, so AllBut_t() accepts the id of any real node.
struct AllBut_t : ItemFilterFunctorIntf_t {
    explicit AllBut_t(std::uint32_t hidden = 0) : hidden(hidden) {}
    bool operator()(Items_t id) const override { return id != hidden; }

    std::uint32_t hidden;
};

// Keeps order and duplicates, so ElementsAre() checks both.
std::vector<std::uint32_t> Ids(const ItemLabels_t& labels) {
    std::vector<std::uint32_t> ids;
    for (const ItemLabel_t& label : labels) {
        ids.push_back(label.id);
    }
    return ids;
}

// Walks the node and all below it. A label that still begins with IDS_ is the name of a text and
// not the text itself. An empty label passes, which the root needs.
void ExpectTexts(const ItemComponent_t& node) {
    EXPECT_FALSE(node.Label().label.starts_with(L"IDS_")) << node.Id();
    if (node.Composite()) {
        for (const auto& [id, child] : node.Composite()->Children()) {
            ExpectTexts(*child);
        }
    }
}

TEST(Categories, ListWhatServesSearchesAndWhatServesTheDisplay) {
    const MarineSearchParameters_t marine;
    ExpectTexts(marine.Root());
    ItemLabels_t fixed, searched, drawn;
    marine.GetSearchLabels(fixed, searched);
    marine.GetDisplayFilterLabels(fixed, drawn);
    // Both calls append to the same vector, so 202 appears once from each list.
    EXPECT_THAT(Ids(fixed), ElementsAre(202, 202));
    EXPECT_EQ(19u, searched.size());  // all but the seven kinds of lines
    EXPECT_EQ(25u, drawn.size());     // all but the inland services

    const auto fixedBelow = [&](int category) {
        ItemLabels_t fixed, sorted;
        marine.GetSubtypeSearchLabels(category, fixed, sorted);
        return Ids(fixed);
    };
    // Only the All node is fixed in Fuel; its other entries go to the sorted part, which the
    // lambda drops.
    EXPECT_THAT(fixedBelow(cFuel), ElementsAre(cAllFuel));
    EXPECT_THAT(fixedBelow(243), IsEmpty());
    EXPECT_THAT(fixedBelow(244), IsEmpty());
    EXPECT_EQ(L"Truck Stop", marine.FindLabel(Items_t{cTruckStop}));
    EXPECT_EQ(L"", marine.FindLabel(Items_t{999}));
}

// The list of Fuel: All, Auto Fuel, Convenience Store, Truck Stop.
TEST(Categories, TellWhereAChoiceStandsAndWhetherItExists) {
    const OutdoorSearchParameters_t tree;
    EXPECT_EQ(0, tree.GetSubtypeSelectionIndex(cFuel, cAllFuel, AllBut_t()));
    EXPECT_EQ(3, tree.GetSubtypeSelectionIndex(cFuel, cTruckStop, AllBut_t()));
    // One fixed entry comes first, then Auto Fuel. With Convenience Store hidden, Truck Stop moves
    // up from 3 to 2.
    EXPECT_EQ(2, tree.GetSubtypeSelectionIndex(cFuel, cTruckStop, AllBut_t(cConvenience)));
    EXPECT_EQ(3,
              tree.GetTypeSelectionIndex(cBank, AllBut_t()));  // behind Attraction, Auto Services
    EXPECT_EQ(cAllFuel, tree.GetFirstSubtypeIndex(cFuel));
    EXPECT_EQ(0, tree.GetFirstSubtypeIndex(cBank));

    // Bank is a leaf, so the tree does not look up subcategory 5. Fuel has children, and 5 is none
    // of them.
    EXPECT_TRUE(tree.ValidateTypes(cBank, 5, AllBut_t()));
    EXPECT_FALSE(tree.ValidateTypes(cFuel, 5, AllBut_t()));
    EXPECT_FALSE(tree.ValidateTypes(cFuel, cTruckStop, AllBut_t(cTruckStop)));
    EXPECT_FALSE(tree.ValidateTypes(243, 271, AllBut_t()));

    // 262 lies between 250 and 273, so it stands for any subcategory, although Fuel's own All node
    // is 252.
    EXPECT_TRUE(tree.MatchTypes(0x2F, 22, Items_t{cFuel}, Items_t{262}));
    EXPECT_FALSE(tree.MatchTypes(0x2F, 22, Items_t{cFuel}, Items_t{cConvenience}));
}

TEST(Categories, MakeFilters) {
    const OutdoorSearchParameters_t outdoor;
    const MarineSearchParameters_t marine;
    // Fuel has no child 999, so its first child, the All node 252, supplies the types.
    EXPECT_EQ(Filter_t(Filter_t::Inclusive, {FilterElement_t::Whole(0x44),
                                             {0x2E, 6},
                                             {0x10F, 6},
                                             {0x2F, {1, 22}},
                                             {0x110, {1, 22}}}),
              outdoor.GenerateFindFilter(cFuel, 999));
    EXPECT_EQ(330u, outdoor.GenerateDisplayFilter(202, 0).size());
    // What lies in 241 serves the display only, so a search for it has no types.
    EXPECT_TRUE(outdoor.GenerateFindFilter(241, 0).empty());
    EXPECT_EQ(9u, outdoor.GenerateDisplayFilter(241, 0).size());

    EXPECT_TRUE(outdoor.GenerateFindFilter(226, 327).has(0x47));
    EXPECT_FALSE(marine.GenerateFindFilter(226, 327).has(0x47));
    EXPECT_FALSE(marine.ValidateTypes(234, 343, AllBut_t()));
    EXPECT_EQ(0x180u, marine.GenerateFilterMask(243, 394).GetValue());
    // 999 falls back to the first child of 243, which has no mask.
    EXPECT_FALSE(marine.GenerateFilterMask(243, 999).IsKnown());

    MdrFilter_t ofIndex;
    outdoor.GetSubtypeComponent(cFuel, cTruckStop)->GenerateMdrSearchFilter(ofIndex);
    // The index keeps the low byte of a type, so 0x110 is found as 0x10.
    EXPECT_TRUE(ofIndex.has(0x10, 22) && ofIndex.has(0x2F, 22) && !ofIndex.has(0x2F, 1));
}

TEST(Categories, KeepTheirIdWhenItCannotBeRead) {
    // The first four bytes are 96 + 1 * 256 = 352, lowest byte first. The single byte left is too
    // short for a second id, so that read fails.
    bin::stringstream in(std::vector<char>{96, 1, 0, 0, 7});
    Items_t id = gcNoItem;
    in >> id >> id;
    EXPECT_EQ(Items_t{cTruckStop}, id);
}

TEST(MdrFilter, MergesSubtypesOnlyOnInserting) {
    const auto masks = [](const MdrFilter_t& filter) {
        std::vector<std::uint32_t> all;
        for (const MdrFilterElement_t& element : filter) {
            all.push_back(element.Subtypes());
        }
        return all;
    };
    MdrFilter_t filter;
    filter.insert(5, 1);
    filter.insert(5, 35);
    // Subtype 1 is bit 0x02. Subtype 35 counts as 35 - 32 = 3, bit 0x08, and together they make
    // 0x0A.
    EXPECT_THAT(masks(filter), ElementsAre(0x0A));
    const MdrFilterElement_t others[] = {{5, 0x10u}, {7, 0x01u}, {7, 0x02u}};
    // Here the first mask of a type stays: 0x10 is not added to type 5, nor 0x02 to type 7.
    EXPECT_THAT(masks(filter + MdrFilter_t(others)), ElementsAre(0x0A, 0x01));
    filter.erase(5, 1);
    EXPECT_THAT(masks(filter), ElementsAre(0x08));
    filter.erase(5, 3);
    // Erasing the last subtype removes the type as well.
    EXPECT_FALSE(filter.has(5));
    EXPECT_EQ(6u, masks(MdrFilter_t(250, 255)).size());
}

}  // namespace
