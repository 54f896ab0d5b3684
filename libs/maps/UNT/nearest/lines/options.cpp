/*
 * Turns the kind of destination into avoidance levels for a search. Both functions write to
 * storage that the caller provides and make the options point to it, so it has to outlive their
 * use. For other kinds, or without configured levels, options and storage stay untouched.
 */
#include "UNT/nearest/lines/options.h"

#include "UNT/road/config/config.h"

namespace unt {

void mdb_set_nrst_lines_tunnel_avoidance_from_dest_type(mdb_get_nrst_lines_options_type& options,
                                                        std::uint8_t destType,
                                                        const std::uint8_t* configured,
                                                        std::uint8_t& level) {
    if (destType == dest_type::gcPlace || destType == dest_type::gcAboveGround) {
        level = avoidance::gcAvoidStrongly;
        options.tunnel_avoid = &level;
    } else if (destType == dest_type::gcAsConfigured && configured) {
        level = *configured;
        options.tunnel_avoid = &level;
    }
}

void mdb_set_nrst_lines_feature_type_avoidance_from_dest_type(
    mdb_get_nrst_lines_options_type& options, std::uint8_t destType,
    const LineClassLevels_t* configured, LineClassLevels_t& levels) {
    if (destType == dest_type::gcPlace) {
        // Cleared first, so that ramps end up as the only class avoided, whatever the caller's
        // array held.
        levels = {};
        levels[link_type::gcRamp] = avoidance::gcAvoidStrongly;
        options.line_class_avoid = &levels;
    } else if (destType == dest_type::gcAsConfigured && configured) {
        levels = *configured;
        options.line_class_avoid = &levels;
    }
}

}  // namespace unt
