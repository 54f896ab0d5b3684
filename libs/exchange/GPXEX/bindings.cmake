# Generates the bindings of the extension schemas: "GPXEX/bindings/NAME.h" has the classes of the
# namespace NAME. Their sources are compiled as one, `bindings_source`, because each by itself
# would spend most of its time in the same headers.
find_program(SUITE_XSD NAMES xsdcxx xsd REQUIRED)
set(folder "${PROJECT_BINARY_DIR}/generated/GPXEX/bindings")
set(bindings_source "${folder}/all.cpp")
set(bindings_files "${folder}/xml_schema.h")
set(includes "")

set(options --std c++11 --char-type wchar_t --generate-serialization --generate-wildcard
    --hxx-suffix .h --cxx-suffix .inc --guard-prefix GPXEX)
add_custom_command(OUTPUT "${folder}/xml_schema.h" WORKING_DIRECTORY "${folder}"
    COMMAND "${SUITE_XSD}" cxx-tree ${options} --generate-xml-schema
        --hxx-prologue "#include \"GPXEX/impl/number_traits.h\"" xml_schema.xsd
    VERBATIM)

function(generate_binding name schema)
    configure_file("${schema}" "${folder}/${name}.xsd" @ONLY)
    add_custom_command(OUTPUT "${folder}/${name}.h" "${folder}/${name}.inc"
        DEPENDS "${folder}/${name}.xsd" WORKING_DIRECTORY "${folder}"
        COMMAND "${CMAKE_CURRENT_LIST_DIR}/generate_binding.sh" "${name}.xsd"
            "${SUITE_XSD}" cxx-tree ${options} --extern-xml-schema xml_schema.xsd
            --root-element-all --namespace-regex "#.* .*/xmlschemas/.*#${name}#"
        COMMENT "Generating the binding ${name}" VERBATIM)
    set(bindings_files ${bindings_files} "${folder}/${name}.h" "${folder}/${name}.inc" PARENT_SCOPE)
    set(includes "${includes}#include \"${name}.inc\"\n" PARENT_SCOPE)
endfunction()

generate_binding(accx1 resources/ACCX1/AccelerationExtensionv1.xsd.in)
generate_binding(ctx resources/CTX/CreationTimeExtensionv1.xsd.in)
generate_binding(gpxtrkx resources/GPXTRKX/TrackStatsExtension.xsd.in)
generate_binding(gpxx2 resources/GPXX2/GpxExtensionsv2.xsd.in)
generate_binding(gpxx3 resources/GPXX3/GpxExtensionsv3.xsd.in)
generate_binding(prsx1 resources/PRSX1/PressureExtensionv1.xsd.in)
generate_binding(pwrx1 resources/PWRX1/PowerExtensionv1.xsd.in)
generate_binding(sfx1 listing.xsd.in)
generate_binding(tmdx1 resources/TMDX1/TripMetaDataExtensionsv1.xsd.in)
generate_binding(tmox1 resources/TMOX1/TrackMovieOffsetExtensionv1.xsd.in)
generate_binding(trkx1 resources/TRKX1/TrackPointExtensionv1.xsd.in)
generate_binding(trpx1 resources/TRPX1/TripExtensionsv1.xsd.in)
generate_binding(vidx1 resources/VIDX1/VideoExtensionv1.xsd.in)
generate_binding(vptmx1 resources/VPTMX1/ViaPointTransportationModeExtensionsv1.xsd.in)
generate_binding(wptx1 resources/WPTX1/WaypointExtensionv1.xsd.in)

file(CONFIGURE OUTPUT "${bindings_source}" CONTENT "${includes}")
