#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <list>
#include <type_traits>
#include <utility>

#include "UDB/tracks/track_segment.h"

namespace udb {

// About a hundred points of a track, at least one of them its own.
//
// A chunk that continues the one before begins with a repeat of that one's last point, without the
// mark, so that the leg between the two has a place in statistics and hit tests. A repeat is no
// point of the track. The first chunk has none, nor has one that begins with a marked point.
struct TrackChunk_t : TrackSegment_t {
    iterator OwnBegin() { return std::next(points.begin(), hasRepeat); }
    const_iterator OwnBegin() const { return std::next(points.begin(), hasRepeat); }
    std::ptrdiff_t OwnSize() const { return std::ssize(points) - hasRepeat; }

    bool hasRepeat = false;
};

// Walks the points of a track, and never rests on a repeat. Use it by its names in Track_t.
//
// It stays where it is rather than step beyond either end. Sums and distances pass whole chunks at
// once.
template <bool isConst>
class TrackIterator_t {
    using Chunks_t =
        std::conditional_t<isConst, const std::list<TrackChunk_t>, std::list<TrackChunk_t>>;

public:
    using Chunk_t = decltype(std::declval<Chunks_t&>().begin());
    using Point_t = decltype(std::declval<Chunk_t>()->points.begin());

    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = Trackpoint_t;
    using pointer = typename Point_t::pointer;
    using reference = typename Point_t::reference;

    TrackIterator_t() = default;
    TrackIterator_t(Chunks_t* chunks, Chunk_t chunk, Point_t point)
        : mChunks(chunks), mChunk(chunk), mPoint(point) {}
    // At the first point that is the chunk's own, or at the end.
    TrackIterator_t(Chunks_t* chunks, Chunk_t chunk)
        : TrackIterator_t(chunks, chunk, chunk == chunks->end() ? Point_t() : chunk->OwnBegin()) {}
    operator TrackIterator_t<true>() const requires(!isConst) { return {mChunks, mChunk, mPoint}; }

    reference operator*() const { return *mPoint; }
    pointer operator->() const { return &*mPoint; }
    Chunk_t Chunk() const { return mChunk; }
    Point_t Point() const { return mPoint; }
    bool IsEnd() const { return mPoint == Point_t(); }
    difference_type Index() const {
        return distance(TrackIterator_t(mChunks, mChunks->begin()), *this);
    }
    bool IsOfSameTrack(const TrackIterator_t& other) const { return mChunks == other.mChunks; }

    TrackIterator_t& operator++() {
        if (!IsEnd() && ++mPoint == mChunk->points.end()) {
            *this = {mChunks, std::next(mChunk)};
        }
        return *this;
    }
    TrackIterator_t& operator--() {
        if (!IsEnd() && mPoint != mChunk->OwnBegin()) {
            --mPoint;
        } else if (mChunk != mChunks->begin()) {
            mPoint = std::prev((--mChunk)->points.end());
        }
        return *this;
    }
    TrackIterator_t operator++(int) { return std::exchange(*this, std::next(*this)); }
    TrackIterator_t operator--(int) { return std::exchange(*this, std::prev(*this)); }

    TrackIterator_t operator+(difference_type steps) const {
        Chunk_t chunk = mChunk;
        steps += IndexInChunk();
        while (steps < 0 && chunk != mChunks->begin()) {
            steps += (--chunk)->OwnSize();
        }
        while (chunk != mChunks->end() && steps >= chunk->OwnSize()) {
            steps -= (chunk++)->OwnSize();
        }
        return std::next(TrackIterator_t(mChunks, chunk),
                         chunk == mChunks->end() ? 0 : std::max<difference_type>(steps, 0));
    }
    TrackIterator_t operator-(difference_type steps) const { return *this + -steps; }

    // `to` must not come before `from`.
    friend difference_type distance(const TrackIterator_t& from, const TrackIterator_t& to) {
        difference_type steps = to.IndexInChunk() - from.IndexInChunk();
        for (Chunk_t chunk = from.mChunk; chunk != to.mChunk; ++chunk) {
            steps += chunk->OwnSize();
        }
        return steps;
    }

    bool Equals(const TrackIterator_t& other) const { return mPoint == other.mPoint; }
    friend bool operator==(const TrackIterator_t& a, const TrackIterator_t& b) {
        return a.Equals(b);
    }

private:
    difference_type IndexInChunk() const {
        return IsEnd() ? 0 : std::distance(mChunk->OwnBegin(), mPoint);
    }

    Chunks_t* mChunks = nullptr;
    Chunk_t mChunk{};
    Point_t mPoint{};
};

}  // namespace udb
