// How long a document of 20 MB takes to read and validate, by itself in the parser library and
// through our reader.
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/XercesDOMParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/validators/common/Grammar.hpp>

#include "XML/reader.h"
#include "plat/fs.h"

namespace {

const std::string cSchema = R"(
<xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema" targetNamespace="urn:track"
           elementFormDefault="qualified">
    <xs:element name="Track">
        <xs:complexType>
            <xs:sequence>
                <xs:element name="Point" maxOccurs="unbounded">
                    <xs:complexType>
                        <xs:sequence>
                            <xs:element name="Height" type="xs:decimal"/>
                            <xs:element name="Time" type="xs:dateTime"/>
                        </xs:sequence>
                        <xs:attribute name="Lat" type="xs:decimal" use="required"/>
                        <xs:attribute name="Lon" type="xs:decimal" use="required"/>
                    </xs:complexType>
                </xs:element>
            </xs:sequence>
        </xs:complexType>
    </xs:element>
</xs:schema>)";

// The text is valid against cSchema, so the benchmarks time a full pass and not an early error.
// One Point takes 118 characters, which makes about 169,000 of them before the loop ends.
std::string LongTrack() {
    std::string text = "<Track xmlns='urn:track'>\n";
    while (text.size() < 20'000'000) {
        text +=
            "  <Point Lat='47.123456' Lon='8.654321'>\n"
            "    <Height>438.25</Height>\n"
            "    <Time>2019-03-07T14:05:09Z</Time>\n"
            "  </Point>\n";
    }
    return text + "</Track>";
}

// The source points to the characters of the text and doesn't copy them, so the string has to live
// until the parse is over.
xercesc::MemBufInputSource Input(const std::string& text) {
    return {reinterpret_cast<const XMLByte*>(text.data()), text.size(), "text"};
}

void ParserLibrary(benchmark::State& state) {
    const std::string text = LongTrack();
    for (auto _ : state) {
        // Starting and stopping the library counts as part of each round. The inner block ends the
        // parser before Terminate, since the parser can't give its memory back to a library that
        // has shut down.
        xercesc::XMLPlatformUtils::Initialize();
        {
            xercesc::HandlerBase throwing;
            xercesc::XercesDOMParser parser;
            parser.setErrorHandler(&throwing);
            parser.setDoNamespaces(true);
            parser.setDoSchema(true);
            parser.setValidationScheme(xercesc::XercesDOMParser::Val_Always);
            parser.setValidationSchemaFullChecking(true);
            parser.setIncludeIgnorableWhitespace(false);
            // The last argument puts the grammar into the parser's cache, and the next call lets
            // parse take it from there. The document names no schema location of its own that
            // could supply one.
            parser.loadGrammar(Input(cSchema), xercesc::Grammar::SchemaGrammarType, true);
            parser.useCachedGrammarInParse(true);
            parser.parse(Input(text));
        }
        xercesc::XMLPlatformUtils::Terminate();
    }
}
BENCHMARK(ParserLibrary)->Unit(benchmark::kMillisecond);

// Only the loop is timed: the schema file and the long text are made before it, and the folder is
// removed after it.
void OurReader(benchmark::State& state) {
    const std::string resources = plat::fs::Folder(plat::fs::Place::Temporary) + "/track_schema";
    plat::fs::CreateFolders(resources);
    plat::fs::WriteFile(resources + "/Track.xsd", cSchema);
    setenv("PLAT_RESOURCES", resources.c_str(), 1);
    const std::string text = LongTrack();
    for (auto _ : state) {
        xml::IStringStream_t input(text);
        // Stream and reader are made anew in each round, as the parser is in ParserLibrary.
        const xml::Reader_t reader(input.InputSource(),
                                   xml::SchemaList_t{{u"urn:track", {L"benchmark", L"Track.xsd"}}});
        // Keeps the compiler from dropping a result that nothing else uses.
        benchmark::DoNotOptimize(reader.Node());
    }
    plat::fs::RemoveAll(resources);
}
BENCHMARK(OurReader)->Unit(benchmark::kMillisecond);

}  // namespace
