#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <vector>

// How much damage a run does, and what a reader may spend on one damaged copy.
struct DamageRun_t {
    struct Range_t {
        std::size_t begin = 0;
        std::size_t end = 0;
    };

    unsigned int seed = 1;
    std::size_t cuts = 200;        // for each file; a short one is cut at every length
    std::size_t mutations = 1000;  // for each file
    std::vector<Range_t> places;   // where bytes are changed; anywhere when empty
    std::size_t largestAllocation = 16 << 20;
    int processorSeconds = 10;
};

// Hands `read` cut and mutated copies of sound bytes, the same ones in every run.
//
// `read` does with them all that the program would, and catches the errors that are a proper
// answer. The test fails, naming the damage, when another exception escapes, an expectation fails,
// too much memory is asked for in one piece, or the reader crashes or does not come back. The run
// ends at the first such copy. Link with `damaged_input`.
//
// By hand a run can last long and try other damage. With the environment variable DAMAGE_SECONDS
// each file is damaged for that time, beginning with the seed DAMAGE_SEED or else a new one. Such a
// run goes on after a bad copy unless the process died, tells how many copies it tried, and names
// the seed of each bad one: DAMAGE_SEED alone tries just that copy again.
//
//     ForEachDamaged(soundProfile, [](const std::string& bytes) { TryToReadProfile(bytes); });
void ForEachDamaged(const std::string& sound, const std::function<void(const std::string&)>& read,
                    const DamageRun_t& run = {});

// Files that belong together, by name. ForEachDamagedFile damages each in turn, beside sound
// others.
using NamedFiles_t = std::map<std::string, std::string>;
void ForEachDamagedFile(const NamedFiles_t& sound,
                        const std::function<void(const NamedFiles_t&)>& read,
                        const DamageRun_t& run = {});
