#pragma once

#include <cstddef>
#include <list>
#include <vector>

#include "UDB/tracks/track_iterator.h"

namespace udb {

// The points of a track: a plain list from outside, and chunks with their statistics inside.
//
// An edit adds, changes or removes exactly the points that it names. Marks follow the segments: the
// first point has none, and when the start of a segment goes, the next point that stays in it takes
// the mark. Each edit works on the chunks' own points and then mends the chunks that it touched:
// see Mend().
//
// A marked point always begins a chunk. So the gap before it has no part in any statistics, and is
// no line that a search could hit.
class ChunkedPoints_t {
public:
    using Chunks_t = std::list<TrackChunk_t>;
    using iterator = TrackIterator_t<false>;
    using const_iterator = TrackIterator_t<true>;

    static constexpr std::size_t gcChunkSize = 100;  // with the repeat

    iterator begin() { return {&mChunks, mChunks.begin()}; }
    iterator end() { return {&mChunks, mChunks.end()}; }
    const_iterator begin() const { return {&mChunks, mChunks.begin()}; }
    const_iterator end() const { return {&mChunks, mChunks.end()}; }
    bool empty() const { return mChunks.empty(); }
    std::size_t size() const { return distance(begin(), end()); }

    const Chunks_t& Chunks() const { return mChunks; }
    // The place of a point in a chunk; for a repeat, that of the point that it repeats.
    const_iterator At(Chunks_t::const_iterator chunk, TrackSegment_t::const_iterator point) const;
    iterator Mutable(const_iterator point);

    void Append(const Trackpoint_t& point);
    iterator Insert(iterator where, const Trackpoint_t& point);  // not at the end
    void Replace(iterator where, const Trackpoint_t& point);
    void Erase(iterator first, iterator last);
    // Erases those of the points from `first` on that are flagged.
    void Erase(iterator first, const std::vector<bool>& isUnwanted);
    void Splice(iterator where, ChunkedPoints_t& other, iterator first, iterator last);
    void Reverse();
    void MendAll();  // after points were changed through iterators

    bool IsFragmented() const;
    // Fills every chunk but the last before a gap.
    void Defragment();

    // Visits all points, the repeats too, and mends nothing.
    template <typename Visitor>
    void ForEachCopy(Visitor visit) {
        for (TrackChunk_t& chunk : mChunks) {
            std::ranges::for_each(chunk.points, visit);
        }
    }

private:
    using Chunk_t = Chunks_t::iterator;

    Chunk_t CutBefore(iterator point);
    void ContinueInNewChunk();
    static void BeginSegmentAt(iterator point);
    void Mend(Chunk_t first, Chunk_t last);
    void MendHead(Chunk_t chunk);
    void CutAtMark(Chunk_t chunk);

    Chunks_t mChunks;
};

}  // namespace udb
