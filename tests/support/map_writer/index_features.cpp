// Points of interest by name, by group and by type.
#include "support/map_writer/index_writer.h"
#include "support/map_writer/places.h"

namespace map_writer {

void IndexWriter_t::AddFeatures() {
    const std::int64_t flags = Flags("feature", 0x415 | mHasLabels << 1);
    // The default flags have bits 2 and 3 at 1, which makes 3 bytes. Without bit 0 the size is 0
    // and no container is written.
    const int containerSize = Any(flags, 1) ? (flags >> 2 & 3) + 2 : 0;
    const int labelSize = Any(flags, 0x200) ? 4 : 3;
    Records_t records, extensions;
    std::vector<std::string> names;
    for (const Named_t& feature : mNames.features) {
        const int town = feature.line->Value("town", 0);
        // A town is numbered within its map; bit 0x10 asks for its number among the cities of the
        // whole index.
        const std::int64_t city =
            town != 0 && Any(flags, 0x10) ? mNames.CityOf(feature.map, town) : town;
        const std::int64_t key = feature.line->Value("point", 0);
        // Added before the record is built, because the record refers to its extension by the new
        // size, counting from 1.
        extensions.push_back(Number(feature.tileLabel, labelSize) + FormOf(feature));
        // A point of 0x30005 is packed to 0x3005 with bit 0x100, and is otherwise split into 5 and
        // 3. The top bit of the container tells a city from a region, 0x800000 for 3 bytes.
        // Shifting left and then back by one keeps the shift valid when the size is 0.
        records.push_back(
            Map(feature) +
            (Any(flags, 0x100) ? Number((key & 0xFFF) | key >> 16 << 12, 4)
                               : Number(key, 1) + Number(key >> 16, 2)) +
            Number(Any(flags, 0x800) ? extensions.size() | 1 << (8 * labelSize - 2)
                                     : feature.tileLabel,
                   labelSize) +
            Number(town != 0 ? city | std::int64_t{1} << 8 * containerSize >> 1
                             : RegionOf(*feature.line),
                   containerSize) +
            Label(feature.text, Any(flags, 2)) + (Any(flags, 0x400) ? FormOf(feature) : "") +
            Number(feature.line->Value("next", 0), flags >> 14 & 7) + Number(0, flags >> 17 & 7));
        names.push_back(feature.text);
        ListInMap(Features, feature.map);
    }
    // The number of the accelerator goes into the flags from bit 5 on, 0 if there is none.
    AddTable("features", records, flags | AddFlatAccelerator(names) << 5);
    AddTable("feature-labels", Any(flags, 0x800) ? extensions : Records_t());
    AddSparseKeys("feature-keys", names);
}

// Groups 2 to 8 are the point types from 0x2A on.
void IndexWriter_t::AddFeatureClasses() {
    // Sized for twice the count, so that the top bit of a number stays free to mark the beginning
    // of a name.
    const int size = WidthFor(2 * mNames.features.size());
    std::map<int, std::vector<int>> groups, types;
    for (int number = 1; number <= std::ssize(mNames.features); ++number) {
        const Line_t& line = *mNames.features[number - 1].line;
        const int group = line.Value("group", 2);
        groups[group].push_back(number);
        if (group >= 2 && group <= 8) {
            // Group 2 with subtype 3 gives 0x4000 | 0x2A << 5 | 3 = 0x4543. A subtype has to stay
            // below 32, or it would run into the group.
            types[2 << 13 | (0x28 + group) << 5 | line.Value("subtype", 0)].push_back(number);
        }
    }
    // Each head points to its first member, counting from 1, so it is added before the members.
    // Features are sorted by key, so equal names stand together within a class, and `last` starts
    // anew for each class to mark its first member.
    const auto write = [&](const auto& classes, int keySize, bool hasSubtypes, Records_t& members) {
        Records_t heads;
        for (const auto& [key, numbers] : classes) {
            heads.push_back(Number(key, keySize) + Number(members.size() + 1, size));
            const Named_t* last = nullptr;
            for (const int number : numbers) {
                const Named_t& feature = mNames.features[number - 1];
                // Only the pass over the groups lists features for their maps; the pass over the
                // types would list them again.
                if (hasSubtypes) {
                    ListInMap(FeatureGroups, feature.map);
                }
                const std::int64_t beginsName = !last || last->key != feature.key;
                members.push_back(Number(feature.line->Value("subtype", 0), hasSubtypes) +
                                  Number(number | beginsName << (8 * size - 1), size));
                last = &feature;
            }
        }
        return heads;
    };
    Records_t groupMembers, typeMembers;
    AddTable("groups", write(groups, 1, true, groupMembers));
    // The members are complete only after `write` has run for the groups.
    mFile.Table(155, Joined(groupMembers));
    Records_t typeHeads = write(types, 2, false, typeMembers);
    // Closes the range of the last type, since a type ends where the next head begins.
    typeHeads.push_back(Number(0xFFFF, 2) + Number(typeMembers.size() + 1, size));
    AddTable("types", typeHeads, 3 + size);
    AddTable("type-members", typeMembers, size - 1);
}

// Records of the recipe's own bytes, for the lists of types by their kind.
void IndexWriter_t::AddFeatureTypes() {
    // The first word of a line picks the place. The record size comes from the first entry alone,
    // so a line needs at least one, and all of equal length.
    constexpr std::size_t cListAt[] = {43, 0, 71, 470, 57, 484};
    for (const Line_t& list : mIndex.All("listed")) {
        std::string records;
        for (std::size_t word = 1; word < list.words.size(); ++word) {
            records += BytesOf(list.Word(word));
        }
        mFile.Table(cListAt[NumberOf(list.Word(0))], records,
                    Number(BytesOf(list.Word(1)).size(), 2));
    }
}

}  // namespace map_writer
