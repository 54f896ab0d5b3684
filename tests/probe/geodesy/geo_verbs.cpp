// Places on the earth, what lies in an area, and values in the user's units.
#include "BIN/memstream.h"
#include "BIN/stringstream.h"
#include "GEO/spatial_map.h"
#include "measurement/units.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using geo::Box_t;

void Distance(const Arguments_t& arguments, Answer_t& answer) {
    // The buffer has ample room: half way round the earth is about 20000000.00 metres, eleven
    // characters. snprintf would cut a longer text short and not write past the end.
    char meters[32];
    std::snprintf(meters, sizeof meters, "%.2f",
                  geo::Distance(PositionOf(arguments[0]), PositionOf(arguments[1])));
    answer.Line(meters);
}

void BoxWrite(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream out;
    out << BoxOf(arguments[0]);
    answer.Line(BytesWord(out.str()));
}

void BoxRead(const Arguments_t& arguments, Answer_t& answer) {
    // The stream gets just a pointer and a length, so the bytes are held in a named local that
    // lives as long as the stream does.
    const Bytes_t bytes = BytesOf(arguments[0]);
    bin::imemstream in(bytes.data(), bytes.size());
    Box_t box;
    in >> box;
    // The state is looked at after the extraction and before the box is used. Bytes that are too
    // few leave the stream failed, and without this test the answer would show a box that was
    // never read.
    if (in.fail()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"These bytes hold no box.");
    }
    answer.Line(BoxWord(box));
}

void BoxUnion(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(BoxWord(BoxOf(arguments[0]).Union(BoxOf(arguments[1]))));
}

// The index asks this function object for the bounding box of a stored value. Boxes are stored as
// they are, so the conversion is direct.
struct BoundingBoxOf_t {
    geo::BoundingBox_t operator()(const Box_t& box) const { return geo::BoundingBox_t(box); }
};

// The index is built at the first call and then lives until the process ends. Insert, erase and
// find share it, so a box put in by one command is found by a later one in the same process. As
// the return type is deduced, the definition has to stand before its users.
auto& Index() {
    static geo::SpatialMap_t<std::string, Box_t, BoundingBoxOf_t> index{BoundingBoxOf_t()};
    return index;
}

void IndexInsert(const Arguments_t& arguments, Answer_t& answer) {
    // The second part of the result tells whether the entry was added, which is what the answer
    // reports.
    answer.Line(TruthWord(Index().insert({arguments[0], BoxOf(arguments[1])}).second));
}

void IndexErase(const Arguments_t& arguments, Answer_t& answer) {
    // erase gives the number of entries it removed, and the comparison turns that into true or
    // false.
    answer.Line(TruthWord(Index().erase(arguments[0]) > 0));
}

void IndexFind(const Arguments_t& arguments, Answer_t& answer) {
    std::vector<std::string> keys;
    // find yields handles to entries, hence the arrow; the first part of an entry is its key.
    // Their order is kept as it comes, and nothing is sorted here.
    for (const auto& entry : Index().find(BoxOf(arguments[0]))) {
        keys.push_back(entry->first);
    }
    // Without a hit there would be no field to print, so the word "none" takes the place of the
    // keys.
    answer.Line(keys.empty() ? std::vector<std::string>{"none"} : keys);
}

using Table_t = measurement::UnitConverterTable_t;
using Converter_t = measurement::UnitConverter_t;

// The member function and the enumeration are fixed at compile time, which gives each quantity a
// plain function from int to converter. The functions all have the same signature and so fit the
// pointer in Quantity_t, although the enumerations differ.
template <auto cFind, typename Unit>
const Converter_t& ConverterFor(int unit) {
    return (measurement::UnitConverterTable().*cFind)(static_cast<Unit>(unit));
}

struct Quantity_t {
    std::string_view name;
    // This is the highest unit number that is accepted, and it is included: 3 admits 0, 1, 2 and
    // 3.
    int lastUnit;
    const Converter_t& (*converterFor)(int unit);
};

using namespace measurement;
// The numbers have to follow the enumerations by hand, because the cast in ConverterFor would let
// a wrong one through. Frequency has 0 and so admits a single unit, while pressure admits 0 to 5.
// Quantities that share an enumeration, such as distance and pace, carry the same limit.
constexpr Quantity_t cQuantities[] = {
    {"area", 3, ConverterFor<&Table_t::AreaConverter, AreaUnits_t>},
    {"depth", 2, ConverterFor<&Table_t::DepthConverter, DepthUnits_t>},
    {"dimension", 3, ConverterFor<&Table_t::DimensionConverter, DistUnitsTypes_t>},
    {"distance", 3, ConverterFor<&Table_t::DistanceConverter, DistUnitsTypes_t>},
    {"elevation", 1, ConverterFor<&Table_t::ElevationConverter, ElevationUnits_t>},
    {"frequency", 0, ConverterFor<&Table_t::FrequencyConverter, FrequencyUnits_t>},
    {"grade", 2, ConverterFor<&Table_t::GradeConverter, GradeUnits_t>},
    {"liquid-flow", 2, ConverterFor<&Table_t::LiquidFlowConverter, LiquidVolumeUnits_t>},
    {"liquid-volume", 2, ConverterFor<&Table_t::LiquidVolumeConverter, LiquidVolumeUnits_t>},
    {"mass-flow", 1, ConverterFor<&Table_t::MassFlowConverter, WeightUnitsTypes_t>},
    {"pace", 3, ConverterFor<&Table_t::PaceConverter, DistUnitsTypes_t>},
    {"pressure", 5, ConverterFor<&Table_t::PressureConverter, PressureUnits_t>},
    {"scale-distance", 3, ConverterFor<&Table_t::ScaleDistanceConverter, DistUnitsTypes_t>},
    {"speed", 3, ConverterFor<&Table_t::SpeedConverter, DistUnitsTypes_t>},
    {"temperature", 1, ConverterFor<&Table_t::TemperatureConverter, TemperatureUnits_t>},
    {"weight", 1, ConverterFor<&Table_t::WeightConverter, WeightUnitsTypes_t>},
};

// The quantity is looked up first because the range of the unit depends on its row. For "weight"
// the unit is read with the limits 0 and 1, for "area" with 0 and 3.
const Converter_t& ConverterOf(const std::string& name, const std::string& unit) {
    const Quantity_t& quantity = RowOf(cQuantities, name);
    return quantity.converterFor(static_cast<int>(SignedOf(unit, 0, quantity.lastUnit)));
}

void UnitWrite(const Arguments_t& arguments, Answer_t& answer) {
    const Converter_t& converter = ConverterOf(arguments[0], arguments[1]);
    answer.Line(TextWord(converter.AsString(RealOf(arguments[2]))));
}

void UnitRead(const Arguments_t& arguments, Answer_t& answer) {
    const Converter_t& converter = ConverterOf(arguments[0], arguments[1]);
    // This is the way back from UnitWrite, but the text is taken to be in the major unit, so a
    // text that UnitWrite gave in a smaller unit does not return the same number.
    answer.Line(NumberWord(converter.FromMajorString(TextOf(arguments[2]))));
}

// The order is part of the meaning: a name's position is cast to SystemType_t, and the current
// system is used as an index to find its name. The names must therefore stand in the order of that
// enumeration.
constexpr std::string_view cSystems[] = {"statute", "metric", "nautical", "custom"};

template <typename Unit>
std::string ChoiceWord(const std::string& quantity, Unit unit) {
    return quantity + "=" + WordFrom(unit);
}

void UnitSystem(const Arguments_t& arguments, Answer_t& answer) {
    // Without a name the command just reports. With one, the system is selected before anything is
    // read, so the counter and the units in the answer already belong to the new system.
    if (!arguments.empty()) {
        const auto system = std::find(std::begin(cSystems), std::end(cSystems), arguments[0]);
        if (system == std::end(cSystems)) {
            throw WrongArguments_t();
        }
        // The distance from the start of the array is the system's number: "metric" is at index 1
        // and selects the system numbered 1.
        SystemOf(static_cast<SystemType_t>(system - std::begin(cSystems))).Select();
    }
    const Units_t& units = Units();
    // The current system indexes cSystems without a check, so each value of SystemType_t that can
    // be in force needs a name there.
    answer.Line(NumberWord(units.ChangeCounter()),
                std::string(cSystems[static_cast<int>(units.MeasurementSystemType())]),
                ChoiceWord("distance", units.DistUnitsType()),
                ChoiceWord("elevation", units.ElevUnitsType()),
                ChoiceWord("depth", units.DepthUnitsType()),
                ChoiceWord("area", units.AreaUnitsType()),
                ChoiceWord("temperature", units.TemperatureUnitsType()),
                ChoiceWord("weight", units.WeightUnitsType()),
                ChoiceWord("liquid-volume", units.LiquidVolumeUnitsType()),
                ChoiceWord("pressure", units.PressureUnitsType()),
                ChoiceWord("frequency", units.FrequencyUnitsType()),
                ChoiceWord("grade", units.GradeUnitsType()));
}

// Square brackets mark a word that may be left out. Only the handler of "unit system" copes with
// an empty list; the others index their arguments directly.
constexpr Verb_t cVerbs[] = {
    {"distance", "POS POS", "metres, 2 decimals", Distance},
    {"box write", "BOX", "stored bytes", BoxWrite},
    {"box read", "BYTES", "box", BoxRead},
    {"box union", "BOX BOX", "box", BoxUnion},
    {"index insert", "KEY BOX", "true, or false for a key that is there", IndexInsert},
    {"index erase", "KEY", "true, or false for one that is not", IndexErase},
    {"index find", "BOX", "the keys, as fields, in the index's order", IndexFind},
    {"unit write", "QUANTITY UNIT NUMBER", "text as shown", UnitWrite},
    {"unit read", "QUANTITY UNIT TEXT", "base value of a text in the major unit", UnitRead},
    {"unit system", "[NAME]",
     "change counter, system, then each unit; NAME (statute metric nautical custom) selects first",
     UnitSystem},
};

}  // namespace

std::span<const Verb_t> GeoVerbs() {
    return cVerbs;
}

}  // namespace probe
