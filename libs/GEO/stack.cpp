/*
 * Puts positions, distances and boxes on a thr::Stack_t and takes them off again. What went on
 * last comes off first, so each reading operator mirrors the order of its writing one.
 */
#include "THR/stack.h"

#include "GEO/box.h"

// How places travel between threads.
namespace geo {

thr::Stack_t& operator<<(thr::Stack_t& stack, const Position_t& position) {
    return stack << position.Lat() << position.Lon();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Position_t& position) {
    Semicircle_t latitude = 0;
    Semicircle_t longitude = 0;
    // Latitude was pushed first and therefore comes off last.
    stack >> longitude >> latitude;
    position = {latitude, longitude};
    return stack;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Semidiff_t& distance) {
    return stack << distance.Semicircles();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Semidiff_t& distance) {
    std::uint32_t semicircles = 0;
    stack >> semicircles;
    distance = semicircles;
    return stack;
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const Box_t& box) {
    if (!box.empty()) {
        stack << box.SW() << box.NE();
    }
    // The flag goes on top, so the reader learns whether any corners lie beneath it before it
    // takes them.
    return stack << box.empty();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Box_t& box) {
    bool isEmpty = true;
    stack >> isEmpty;
    if (isEmpty) {
        box = Box_t();
        return stack;
    }
    Position_t northEast;
    Position_t southWest;
    stack >> northEast >> southWest;
    box = {northEast, southWest};
    return stack;
}

}  // namespace geo
