#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

// What one run of `probe -` answers to the commands, a line a result. `environment` is put before
// the program's name: "LANG=de_DE.UTF-8". The test program must depend on the target `probe`.
inline std::string ProbeAnswers(const std::vector<std::string>& commands,
                                const std::string& environment = {}) {
    const std::string home = getenv("HOME");
    std::ofstream input(home + "/commands");
    for (const std::string& command : commands) {
        input << command << "\n";
    }
    input.close();
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "..";
    const std::string command = environment + " " + (programs / "probe").string() + " - <" + home +
                                "/commands >" + home + "/answers";
    EXPECT_EQ(0, system(command.c_str()));
    std::ifstream answers(home + "/answers");
    std::string lines;
    for (std::string line; std::getline(answers, line);) {
        lines += line.empty() ? "" : line + "\n";
    }
    return lines;
}

// A position in the units of a map recipe, of about 2.39 m, as `probe` reads and writes it.
inline std::string RecipePos(double east, double north) {
    constexpr double cDegrees = 360.0 / (1 << 24);
    char text[40];
    std::snprintf(text, sizeof text, "%.8f,%.8f", north * cDegrees, east * cDegrees);
    return text;
}
