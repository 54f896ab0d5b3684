/*
 * Keeps two constant tables of SQL with the same fields, so code that has picked one table can go
 * through the same steps for either kind of key. The filtered statements join routes, segments and
 * a spatial index through one shared WHERE clause and add up the segments of each link; the others
 * read the segment table alone. Parameters go in by position and results come out by column
 * number, so a changed text needs the same change where it is bound and read.
 */
#pragma once

// The statements of preferred_links.cpp, for the two ways in which a database names its links.
namespace unt {

// A text left out of a table below would be a null pointer without any error, so a new field needs
// a text in both.
struct PreferredTexts_t {
    // route_cnt and travel_cnt give a row for each link with the highest first, so the first row
    // holds the maximum, and there is no row when nothing matches. link_cnt counts those groups
    // from outside and gives 0 instead.
    const char *route_cnt, *travel_cnt, *link_cnt, *route_link_cnt;
    // Both lists give the key, the travel count, the route count and the position in this order,
    // so one reader can serve both.
    const char *link_list, *route_link_list, *link_posn;
    // insert_segment names no columns, so its values have to follow the order of the table's
    // columns.
    const char *count_in_box, *list_in_box, *find_segment, *insert_segment;
};

// Takes eight parameters: latest and then earliest time of day, day of the week, earliest travel
// time, and the box's lowest latitude and longitude before its highest. The HAVING after it adds
// the least travel count as the ninth. An index entry has to lie wholly within the box.
#define MATCHING_SEGMENTS                              \
    "WHERE r._id = s.route_id AND s._id = t._id "      \
    "AND s.traveled_tod <= ? AND s.traveled_tod >= ? " \
    "AND r.day_of_week = ? AND s.traveled_time >= ? "  \
    "AND t.lat_min >= ? AND t.lon_min >= ? AND t.lat_max <= ? AND t.lon_max <= ? "

// A link driven 3 times on one route and twice on another becomes one row with a travel count of 5
// and a route count of 2; a least count of 5 keeps it, 6 drops it.
inline constexpr PreferredTexts_t gcSsidTexts{
    .route_cnt =
        "SELECT COUNT( DISTINCT s.route_id ) FROM route r,route_segment s,route_segment_rtree "
        "t " MATCHING_SEGMENTS
        "GROUP BY s.low_ssid, s.high_ssid_dir HAVING SUM( s.travel_count ) >= ? ORDER BY COUNT( "
        "DISTINCT s.route_id ) DESC ",
    .travel_cnt =
        "SELECT SUM( s.travel_count ) FROM route r,route_segment s,route_segment_rtree "
        "t " MATCHING_SEGMENTS
        "GROUP BY s.low_ssid, s.high_ssid_dir HAVING SUM( s.travel_count ) >= ? ORDER BY SUM( "
        "s.travel_count ) DESC ",
    .link_cnt =
        "SELECT COUNT( * ) FROM ( SELECT s.low_ssid, s.high_ssid_dir FROM route r,route_segment s "
        ",route_segment_rtree t " MATCHING_SEGMENTS
        "GROUP BY low_ssid, high_ssid_dir HAVING SUM( s.travel_count ) >= ? ) AS SUB",
    .route_link_cnt =
        "SELECT COUNT( DISTINCT s.low_ssid || s.high_ssid_dir ) FROM route_segment s WHERE "
        "route_id = ? ",
    .link_list =
        "SELECT s.low_ssid, s.high_ssid_dir, SUM(s.travel_count), COUNT(DISTINCT s.route_id), "
        "s.posn_lat, s.posn_lon FROM route r,route_segment s ,route_segment_rtree "
        "t " MATCHING_SEGMENTS
        "GROUP BY low_ssid, high_ssid_dir HAVING SUM( s.travel_count ) >= ? ",
    .route_link_list =
        "SELECT low_ssid, high_ssid_dir, travel_count,1, posn_lat,posn_lon FROM route_segment "
        "WHERE route_id = ? ",
    .link_posn =
        "SELECT posn_lat, posn_lon FROM route_segment WHERE low_ssid = ? AND high_ssid_dir = ? ",
    .count_in_box =
        "SELECT COUNT( DISTINCT low_ssid || high_ssid_dir )FROM route_segment WHERE posn_lat >= ? "
        "AND posn_lon >= ? AND posn_lat <= ? AND posn_lon <= ? ",
    .list_in_box =
        "SELECT low_ssid,high_ssid_dir, SUM(travel_count), COUNT(DISTINCT route_id) FROM "
        "route_segment WHERE posn_lat >= ? AND posn_lon >= ? AND posn_lat <= ? AND posn_lon <= ? "
        "GROUP BY low_ssid, high_ssid_dir ORDER BY low_ssid, high_ssid_dir ",
    .find_segment =
        "SELECT _id,travel_count FROM route_segment WHERE route_id = ? AND low_ssid = ? AND "
        "high_ssid_dir = ? ",
    .insert_segment = "INSERT INTO route_segment VALUES(?,?,NULL,NULL,'1',?,?,?,?)",
};

// The key has four columns here, so in link_list the counts are columns 4 and 5 and the position 6
// and 7, against 2 to 5 above.
inline constexpr PreferredTexts_t gcNodeLinkTexts{
    .route_cnt =
        "SELECT COUNT( DISTINCT s.route_id ) FROM route r, route_segment s, route_segment_rtree "
        "t " MATCHING_SEGMENTS
        "GROUP BY s.map_id, s.node_id, s.from_node_id, s.link_id HAVING SUM( s.travel_count ) >= ? "
        "ORDER BY COUNT( DISTINCT s.route_id ) DESC ",
    .travel_cnt =
        "SELECT SUM( s.travel_count ) FROM route r, route_segment s, route_segment_rtree "
        "t " MATCHING_SEGMENTS
        "GROUP BY s.map_id, s.node_id, s.from_node_id, s.link_id HAVING SUM( s.travel_count ) >= ? "
        "ORDER BY SUM( s.travel_count ) DESC ",
    .link_cnt =
        "SELECT COUNT( * ) FROM ( SELECT s.map_id, s.node_id, s.from_node_id, s.link_id FROM route "
        "r,route_segment s ,route_segment_rtree t " MATCHING_SEGMENTS
        "GROUP BY s.map_id, s.node_id, s.from_node_id, s.link_id HAVING SUM( s.travel_count ) >= ? "
        ") AS SUB",
    .route_link_cnt = "SELECT COUNT( * ) FROM route_segment s WHERE route_id = ? ",
    .link_list =
        "SELECT s.map_id, s.node_id, s.from_node_id, s.link_id, SUM(s.travel_count), "
        "COUNT(DISTINCT s.route_id), s.posn_lat, s.posn_lon FROM route r, route_segment s, "
        "route_segment_rtree t " MATCHING_SEGMENTS
        "GROUP BY s.map_id, s.node_id, s.from_node_id, s.link_id HAVING SUM( s.travel_count ) >= "
        "? ",
    .route_link_list =
        "SELECT map_id, node_id, from_node_id, link_id, travel_count, 1, posn_lat, posn_lon FROM "
        "route_segment WHERE route_id = ? ",
    .link_posn =
        "SELECT posn_lat, posn_lon FROM route_segment WHERE map_id = ? AND node_id = ? AND "
        "from_node_id = ? AND link_id = ? ",
    .count_in_box =
        "SELECT COUNT( DISTINCT link_id )FROM route_segment WHERE posn_lat >= ? AND posn_lon >= ? "
        "AND posn_lat <= ? AND posn_lon <= ? ",
    .list_in_box =
        "SELECT map_id, node_id, from_node_id, link_id, SUM(travel_count), COUNT(DISTINCT "
        "route_id) FROM route_segment WHERE posn_lat >= ? AND posn_lon >= ? AND posn_lat <= ? AND "
        "posn_lon <= ? GROUP BY map_id, node_id, from_node_id, link_id ORDER BY map_id, node_id, "
        "from_node_id, link_id ",
    .find_segment =
        "SELECT _id,travel_count FROM route_segment WHERE route_id = ? AND map_id = ? AND node_id "
        "= ? AND from_node_id = ? AND link_id = ? ",
    .insert_segment = "INSERT INTO route_segment VALUES(?,?,NULL,NULL,'1',?,?,?,?,?,?)",
};

#undef MATCHING_SEGMENTS

}  // namespace unt
