#pragma once

// The stored form that boxes of all kinds share: a byte that is 1 for an empty box, and for others
// the north-east and the south-west corner after it.
namespace geo::impl {

template <typename Stream, typename Box>
Stream& WriteBox(Stream& out, const Box& box) {
    out << box.empty();
    return box.empty() ? out : out << box.NE() << box.SW();
}

// Leaves the box as it was when it cannot be read whole. `hasFailed` asks the stream.
template <typename Corner, typename Stream, typename Box, typename HasFailed>
Stream& ReadBox(Stream& in, Box& box, HasFailed hasFailed) {
    bool isEmpty = true;
    Corner northEast;
    Corner southWest;
    in >> isEmpty;
    if (!isEmpty) {
        in >> northEast >> southWest;
    }
    if (!hasFailed()) {
        box = isEmpty ? Box() : Box(northEast, southWest);
    }
    return in;
}

}  // namespace geo::impl
