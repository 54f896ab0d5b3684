#pragma once

#include "MPL/categories/items.h"

// The categories of map features that the user chooses from.
//
//     const MdbSearchParameters_t& tree = MdbSearchParameters();
//     const Filter_t types = tree.GenerateFindFilter(category, subcategory);
//
// A category is a child of the root, and a subcategory a child of a category. A category's first
// child is its All node, which stands for all its leaves. Naming a category that the tree lacks is
// a mistake of the caller, except where it says otherwise: check stored ids with ValidateTypes().
// A tree never changes, so any thread may ask it.
namespace mpl {

class SearchParameters_t {
public:
    virtual ~SearchParameters_t() = default;

    const ItemComposite_t& Root() const { return mRoot; }

    // Whether the tree has the category and the subcategory, and the caller accepts both. A leaf
    // has every subcategory.
    virtual bool ValidateTypes(int category, int subcategory,
                               const ItemFilterFunctorIntf_t& accepts) const;

    // Appends to the two parts of a list.
    virtual void GetSearchLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const;
    virtual void GetSubtypeSearchLabels(int category, ItemLabels_t& fixed,
                                        ItemLabels_t& sorted) const;
    virtual void GetDisplayFilterLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const;
    virtual void GetSubtypeDisplayFilterLabels(int category, ItemLabels_t& fixed,
                                               ItemLabels_t& sorted) const;
    std::wstring FindLabel(Items_t id) const;  // empty for an unknown one

    // Places in the lists for searches. Below a category that is a leaf it is 0.
    std::ptrdiff_t GetTypeSelectionIndex(int category,
                                         const ItemFilterFunctorIntf_t& isShown) const;
    std::ptrdiff_t GetSubtypeSelectionIndex(int category, int subcategory,
                                            const ItemFilterFunctorIntf_t& isShown) const;

    int GetFirstSubtypeIndex(int category) const;  // an id; 0 for a leaf
    // A leaf category itself; for an unknown subcategory the category's first child.
    const ItemComponent_t* GetSubtypeComponent(int category, int subcategory) const;

    // Works like the member of ItemComposite_t with that name. Types of points are not told from
    // types of lines.
    std::set<Items_t> GetItems(std::uint16_t type, std::uint32_t subtypes) const;
    void GetTypeStrings(std::uint16_t type, std::uint8_t subtype, std::wstring& category,
                        std::wstring& subcategory) const {
        mRoot.GetTypeStrings(type, subtype, category, subcategory);
    }
    bool MatchTypes(std::uint16_t type, std::uint8_t subtype, Items_t category,
                    Items_t subcategory) const {
        return mRoot.MatchTypes(type, subtype, category, subcategory);
    }

protected:
    SearchParameters_t();

    ItemComposite_t mRoot;

private:
    const ItemComponent_t& Category(int category) const;
};

// Turns a choice into the terms of the map engine.
class MdbSearchParameters_t : public SearchParameters_t {
public:
    bool ValidateTypes(int category, int subcategory,
                       const ItemFilterFunctorIntf_t& accepts) const override;

    Filter_t GenerateFindFilter(int category, int subcategory) const;
    Filter_t GenerateDisplayFilter(int category, int subcategory) const;
    // Only the offshore marine services have masks.
    glo::Optional_t<unsigned int> GenerateFilterMask(int category, int subcategory) const;

private:
    Filter_t GenerateFilter(int category, int subcategory,
                            void (ItemComponent_t::*generate)(Filter_t&) const) const;
};

// The two trees (trees.cpp). All objects share their nodes, whose labels are looked up once.
class OutdoorSearchParameters_t : public MdbSearchParameters_t {
public:
    OutdoorSearchParameters_t();
};

class MarineSearchParameters_t : public OutdoorSearchParameters_t {
public:
    MarineSearchParameters_t();
};

// The program's tree: the marine one, if that was asked for before the first call.
const MdbSearchParameters_t& MdbSearchParameters();
void AppUsesMarineSearchParameters();
bool DoesAppUseMarineSearchParameters();

}  // namespace mpl
