# Declares a library of the suite: its folder's name, its sources, what it uses, its tests.
#
#     suite_library(BIN
#         PART_OF foundation
#         SOURCES istream.cpp record.cpp
#         USES    ICU::uc
#         TESTS   istream_test.cpp record_test.cpp)
#
# Includes read "BIN/istream.h". Libraries whose code calls each other in circles are PART_OF one
# link target; others still name them one by one. What lies in the folder's `resources` comes into
# the one resource folder beside the programs. `./bench` runs the BENCHMARKS.
function(suite_library name)
    cmake_parse_arguments(arg "" "PART_OF" "SOURCES;USES;TESTS;TEST_USES;BENCHMARKS" ${ARGN})
    suite_check_layers(${name} ${arg_USES})
    set(target ${name})
    if(arg_PART_OF)
        set(target ${arg_PART_OF})
        if(NOT TARGET ${target})
            add_library(${target} STATIC)
        endif()
        add_library(${name} INTERFACE)
        target_link_libraries(${name} INTERFACE ${target})
    else()
        add_library(${name} STATIC)
    endif()
    target_sources(${target} PRIVATE ${arg_SOURCES})
    cmake_path(GET CMAKE_CURRENT_SOURCE_DIR PARENT_PATH subject)
    target_include_directories(${target} PUBLIC "${subject}" INTERFACE "${PROJECT_BINARY_DIR}/generated")
    target_compile_features(${target} PUBLIC cxx_std_20)
    target_link_libraries(${target} PUBLIC ${arg_USES})

    if(IS_DIRECTORY "${CMAKE_CURRENT_SOURCE_DIR}/resources")
        set_property(GLOBAL APPEND PROPERTY suite_resource_folders "${CMAKE_CURRENT_SOURCE_DIR}/resources")
        add_dependencies(${target} suite_pictures)
    endif()
    if(arg_TESTS)
        suite_test(${name}_test SOURCES ${arg_TESTS} USES ${name} ${arg_TEST_USES})
    endif()
    foreach(source IN LISTS arg_BENCHMARKS)
        suite_benchmark(${source} USES ${name})
    endforeach()
endfunction()

# Keeps the libraries in layers. What `name` uses and is not declared yet is remembered; should it
# turn out to be a library of the suite, it stands above `name`.
function(suite_check_layers name)
    get_property(user GLOBAL PROPERTY suite_early_user_of_${name})
    if(user)
        message(FATAL_ERROR "The library ${user} uses ${name}, which stands above it. "
            "A library may only use those below it; let ${user} take an interface instead.")
    endif()
    foreach(used IN LISTS ARGN)
        if(NOT TARGET ${used})
            set_property(GLOBAL PROPERTY suite_early_user_of_${used} ${name})
        endif()
    endforeach()
endfunction()

# Declares a test program. Each test runs as a process with a home folder of its own.
function(suite_test name)
    cmake_parse_arguments(arg "" "" "SOURCES;USES" ${ARGN})
    add_executable(${name} ${arg_SOURCES}
        "${PROJECT_SOURCE_DIR}/tests/support/known_faults.cpp"
        "${PROJECT_SOURCE_DIR}/tests/support/main.cpp")
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/bin/tests")
    target_include_directories(${name} PRIVATE "${PROJECT_SOURCE_DIR}/tests")
    target_compile_definitions(${name} PRIVATE TESTDATA="${CMAKE_CURRENT_SOURCE_DIR}/testdata/")
    if(SUITE_SANITIZE)
        target_compile_options(${name} PRIVATE -O0)  # a fifth quicker to compile, and as fast
    endif()
    target_link_libraries(${name} PRIVATE ${arg_USES} GTest::gmock GTest::gtest)
    set(labels)
    if(damaged_input IN_LIST arg_USES)
        set(labels LABELS damage)  # tests/damage.py finds them by it
    endif()
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300 ${labels})
endfunction()

include(GoogleTest)

# Declares a benchmark program, named as its one source. It is built only when asked for, alone or
# with all others as the target `benchmarks`. `tests/benchmarks.txt` says what it compares.
function(suite_benchmark source)
    cmake_parse_arguments(arg "" "" "USES" ${ARGN})
    find_package(benchmark REQUIRED)
    cmake_path(GET source STEM program)
    add_executable(${program} EXCLUDE_FROM_ALL ${source})
    target_include_directories(${program} PRIVATE "${PROJECT_SOURCE_DIR}/tests")
    target_link_libraries(${program} PRIVATE ${arg_USES} benchmark::benchmark_main)
    if(NOT TARGET benchmarks)
        add_custom_target(benchmarks)
    endif()
    add_dependencies(benchmarks ${program})
endfunction()

# Gathers the resource folders of all libraries into one beside the programs. A file whose name ends
# in ".in" loses that ending, and @NAME@ in it stands for that build option. NAME.svg becomes
# NAME.png, of the width and height that it states. Called once, last.
function(suite_resources)
    get_property(folders GLOBAL PROPERTY suite_resource_folders)
    list(REMOVE_DUPLICATES folders)  # a program and its library may share one
    set(gathered "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/resources")
    set(resources)
    set(pictures)
    foreach(folder IN LISTS folders)
        file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE "${folder}" "${folder}/*")
        foreach(file IN LISTS files)
            string(REGEX REPLACE "\\.in$" "" resource "${gathered}/${file}")
            string(REGEX REPLACE "\\.svg$" ".png" resource "${resource}")
            if(resource IN_LIST resources)
                message(FATAL_ERROR "Two libraries bring the resource ${file}; the second lies in ${folder}")
            endif()
            list(APPEND resources "${resource}")
            if(file MATCHES "\\.svg$")
                suite_render_picture("${folder}/${file}" "${resource}")
                list(APPEND pictures "${resource}")
            elseif(file MATCHES "\\.in$")
                configure_file("${folder}/${file}" "${resource}" @ONLY)
            else()
                configure_file("${folder}/${file}" "${resource}" COPYONLY)
            endif()
        endforeach()
    endforeach()
    add_custom_target(suite_pictures ALL DEPENDS ${pictures})

    # Only what has lost its source goes, or every configuration would render all pictures anew.
    file(GLOB_RECURSE stale "${gathered}/*")
    list(REMOVE_ITEM stale ${resources})
    if(stale)
        file(REMOVE ${stale})
    endif()
endfunction()

function(suite_render_picture svg png)
    find_program(SUITE_RSVG rsvg-convert REQUIRED)
    cmake_path(GET png PARENT_PATH folder)
    cmake_path(GET png FILENAME name)
    file(MAKE_DIRECTORY "${folder}")
    add_custom_command(OUTPUT "${png}" DEPENDS "${svg}"
        COMMAND "${SUITE_RSVG}" --output "${png}" "${svg}"
        COMMENT "Rendering ${name}" VERBATIM)
endfunction()
