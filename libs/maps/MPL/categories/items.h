#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "UNT/core/filter.h"

// The nodes of a tree of categories. A leaf stands for some types of map features; a composite
// holds other nodes. Users choose among them what to search for and what to draw.
namespace mpl {

class ItemComposite_t;
class ItemLeaf_t;
class MdrFilter_t;

// The id of a node. Settings store it. Only those that have a part to play are named; the tables in
// tree_tables.h have all.
enum Items_t : std::uint32_t {
    gcNoItem = 0,
    gcRootItem = 200,
    gcAllPointsOfInterest = 202,
    gcOffshoreMarineServices = 243,
    gcFirstAllItem = 250,  // these stand for the whole of their category
    gcLastAllItem = 273,
};

enum class ItemClass_t : std::uint32_t { Points, Lines, PublicLandSurvey };

// An entry of a list for the user.
struct ItemLabel_t {
    // In the user's language, without regard to case.
    struct CompareLabelName_t {
        bool operator()(const ItemLabel_t& a, const ItemLabel_t& b) const;
    };
    struct CompareLabelEnum_t {
        bool operator()(const ItemLabel_t& entry) const { return entry.id == id; }

        Items_t id;
    };

    Items_t id;
    std::wstring label;
    ItemClass_t itemClass;
};
using ItemLabels_t = std::vector<ItemLabel_t>;

// Tells which items the caller shows or accepts.
class ItemFilterFunctorIntf_t {
public:
    virtual ~ItemFilterFunctorIntf_t() = default;
    virtual bool operator()(Items_t id) const = 0;
};

// A type of map features that a leaf stands for.
struct Category_t {
    static constexpr std::uint8_t cEverySubtype = 0xFF;

    std::uint16_t type = 0;
    std::uint8_t subtype = cEverySubtype;
    glo::Optional_t<unsigned int> mask = {};  // services that the feature must offer
};

// A list for the user has two parts: the fixed entries, in the order of their ids, and then the
// sorted ones, which the caller orders by label. An item that is not enabled is in no list, but
// counts for filters.
class ItemComponent_t {
public:
    enum class ItemType_t { Search, DisplayFilter, Both };

    // Without a table or a key the label is empty.
    ItemComponent_t(Items_t id, ItemType_t type, const std::wstring& table, const std::wstring& key,
                    bool isEnabled, bool isSorted, ItemClass_t itemClass);
    virtual ~ItemComponent_t() = default;

    Items_t Id() const { return mLabel.id; }
    const ItemLabel_t& Label() const { return mLabel; }
    bool IsSorted() const { return mIsSorted; }

    // Null for a node of the other kind.
    virtual const ItemComposite_t* Composite() const { return nullptr; }
    virtual const ItemLeaf_t* Leaf() const { return nullptr; }

    virtual void Add(const ItemComponent_t& child);  // only to a composite

    // Appends the node's own entry.
    void AppendSearchLabel(ItemLabels_t& fixed, ItemLabels_t& sorted) const;
    void AppendDisplayFilterLabel(ItemLabels_t& fixed, ItemLabels_t& sorted) const;
    // Appends the entries of the node's children.
    virtual void GetSearchLabels(ItemLabels_t& /*fixed*/, ItemLabels_t& /*sorted*/) const {}
    virtual void GetDisplayFilterLabels(ItemLabels_t& /*fixed*/, ItemLabels_t& /*sorted*/) const {}
    // Finds the label of this node or one below it.
    virtual bool FindLabel(Items_t id, std::wstring& label) const;

    // Inserts the types of the node's leaves. The filter of the index gets their low bytes.
    virtual void GenerateMdbSearchFilter(Filter_t& filter) const = 0;
    virtual void GenerateMdbDisplayFilter(Filter_t& filter) const = 0;
    virtual void GenerateMdrSearchFilter(MdrFilter_t& filter) const = 0;
    // The first mask of a leaf that serves searches.
    virtual glo::Optional_t<unsigned int> GenerateFilterMask() const { return {}; }

    // The id of a leaf that has the type with one of the subtypes; bit n stands for subtype n.
    virtual glo::Optional_t<Items_t> GetItem(std::uint16_t /*type*/,
                                             std::uint32_t /*subtypes*/) const {
        return {};
    }
    // Adds the ids of all leaves below a composite that have the type, and of their parents unless
    // that is the root.
    virtual void GetItems(std::uint16_t /*type*/, std::uint32_t /*subtypes*/,
                          std::set<Items_t>& /*ids*/) const {}

protected:
    bool IsEnabled() const { return mIsEnabled; }
    bool ServesSearches() const { return mType != ItemType_t::DisplayFilter; }
    bool ServesDisplay() const { return mType != ItemType_t::Search; }

private:
    ItemLabel_t mLabel;
    ItemType_t mType;
    bool mIsEnabled;
    bool mIsSorted;
};

class ItemLeaf_t : public ItemComponent_t {
public:
    ItemLeaf_t(Items_t id, const std::wstring& table, const std::wstring& key,
               std::span<const Category_t> categories, bool isEnabled, bool isSorted,
               ItemType_t type, ItemClass_t itemClass);
    ItemLeaf_t(Items_t id, const std::wstring& table, const std::wstring& key,
               const Category_t& category, bool isEnabled, bool isSorted, ItemType_t type,
               ItemClass_t itemClass)
        : ItemLeaf_t(id, table, key, {&category, 1}, isEnabled, isSorted, type, itemClass) {}

    const std::vector<Category_t>& Categories() const { return mCategories; }
    bool Matches(std::uint16_t type, std::uint8_t subtype) const;

    const ItemLeaf_t* Leaf() const override { return this; }
    void GenerateMdbSearchFilter(Filter_t& filter) const override;
    void GenerateMdbDisplayFilter(Filter_t& filter) const override;
    void GenerateMdrSearchFilter(MdrFilter_t& filter) const override;
    glo::Optional_t<unsigned int> GenerateFilterMask() const override;
    glo::Optional_t<Items_t> GetItem(std::uint16_t type, std::uint32_t subtypes) const override;

private:
    std::vector<Category_t> mCategories;
};

// It does not own its children, which must outlive it.
class ItemComposite_t : public ItemComponent_t {
public:
    using Children_t = std::map<Items_t, const ItemComponent_t*>;

    ItemComposite_t(Items_t id, const std::wstring& table, const std::wstring& key,
                    std::span<const ItemLeaf_t> leaves, bool isEnabled, bool isSorted,
                    ItemType_t type, ItemClass_t itemClass);

    void Add(const ItemComponent_t& child) override;  // unless it has one of that id
    void Remove(Items_t id) { mChildren.erase(id); }
    const Children_t& Children() const { return mChildren; }
    const ItemComponent_t* Child(Items_t id) const;  // null when it has none of that id

    // The place, from 0, of a child in the list for searches. `isShown` is asked only about sorted
    // entries, and must accept this one.
    std::ptrdiff_t Distance(const ItemComponent_t& child,
                            const ItemFilterFunctorIntf_t& isShown) const;

    // GetTypeStrings() and MatchTypes() look at the node's children, the categories, and at theirs.

    // The labels of the first category and subcategory that have the type; without any both stay as
    // they are. A category that is a leaf has an empty subcategory.
    void GetTypeStrings(std::uint16_t type, std::uint8_t subtype, std::wstring& category,
                        std::wstring& subcategory) const;
    // gcNoItem, and every id of an All node, stand for any subcategory.
    bool MatchTypes(std::uint16_t type, std::uint8_t subtype, Items_t category,
                    Items_t subcategory) const;

    const ItemComposite_t* Composite() const override { return this; }
    void GetSearchLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const override;
    void GetDisplayFilterLabels(ItemLabels_t& fixed, ItemLabels_t& sorted) const override;
    bool FindLabel(Items_t id, std::wstring& label) const override;
    void GenerateMdbSearchFilter(Filter_t& filter) const override;
    void GenerateMdbDisplayFilter(Filter_t& filter) const override;
    void GenerateMdrSearchFilter(MdrFilter_t& filter) const override;
    void GetItems(std::uint16_t type, std::uint32_t subtypes,
                  std::set<Items_t>& ids) const override;

private:
    Children_t mChildren;
};

}  // namespace mpl

namespace bin {

class istream;
class ostream;

// 32 bits. A read that fails leaves the id as it was.
ostream& operator<<(ostream& out, mpl::Items_t id);
istream& operator>>(istream& in, mpl::Items_t& id);

}  // namespace bin
