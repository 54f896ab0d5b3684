/*
 * Keeps a track's points in a list of chunks, where a chunk that continues its segment begins with
 * an unmarked repeat of the last point before it. Edits first change the chunks' own points and
 * then call Mend() on the touched range, which drops empty chunks, cuts at marks and rebuilds
 * repeats and statistics. Append() needs no mending, because it puts the point where it belongs at
 * once. Defragment() is a separate pass that refills chunks without changing a point or a mark.
 */
#include "UDB/tracks/chunked_points.h"

#include <functional>

namespace udb {

namespace {

Trackpoint_t Unmarked(Trackpoint_t point) {
    point.NewSegment = false;
    return point;
}

void DropRepeat(TrackChunk_t& chunk) {
    if (std::exchange(chunk.hasRepeat, false)) {
        chunk.points.pop_front();
    }
}

}  // namespace

ChunkedPoints_t::const_iterator ChunkedPoints_t::At(Chunks_t::const_iterator chunk,
                                                    TrackSegment_t::const_iterator point) const {
    const bool isRepeat = chunk->hasRepeat && point == chunk->points.begin();
    return isRepeat ? std::prev(const_iterator(&mChunks, chunk))
                    : const_iterator(&mChunks, chunk, point);
}

// Erasing an empty range is how a standard list gives up the const of an iterator.
ChunkedPoints_t::iterator ChunkedPoints_t::Mutable(const_iterator point) {
    if (point.IsEnd()) {
        return end();
    }
    const Chunk_t chunk = mChunks.erase(point.Chunk(), point.Chunk());
    return {&mChunks, chunk, chunk->points.erase(point.Point(), point.Point())};
}

void ChunkedPoints_t::Append(const Trackpoint_t& point) {
    if (empty()) {
        mChunks.emplace_back().push_back(Unmarked(point));
        return;
    }
    // A marked point opens a chunk without a repeat. Otherwise the size counts the repeat, so a
    // continuing chunk takes 99 new points before the next one is opened.
    if (point.NewSegment) {
        mChunks.emplace_back();
    } else if (mChunks.back().points.size() >= gcChunkSize) {
        ContinueInNewChunk();
    }
    mChunks.back().push_back(point);
}

ChunkedPoints_t::iterator ChunkedPoints_t::Insert(iterator where, const Trackpoint_t& point) {
    Chunk_t chunk = where.Chunk();
    auto before = where.Point();
    if (before == chunk->points.begin() && chunk != mChunks.begin() && !point.NewSegment) {
        before = (--chunk)->points.end();  // it belongs to the segment before the gap
    }
    const auto inserted = chunk->points.insert(before, point);
    Mend(chunk, std::next(chunk));
    // Mending cuts the chunk before a marked point inside it. The list node survives that move, so
    // only the chunk has to be named anew. A mark at the very start of the track is cleared and
    // moves nothing.
    const bool hasMoved = inserted->NewSegment && inserted != chunk->points.begin();
    return {&mChunks, hasMoved ? std::next(chunk) : chunk, inserted};
}

void ChunkedPoints_t::Replace(iterator where, const Trackpoint_t& point) {
    *where = point;
    Mend(where.Chunk(), std::next(where.Chunk()));
}

void ChunkedPoints_t::Erase(iterator first, iterator last) {
    Erase(first, std::vector<bool>(distance(first, last), true));
}

void ChunkedPoints_t::Erase(iterator first, const std::vector<bool>& isUnwanted) {
    if (isUnwanted.empty()) {
        return;
    }
    iterator next = first;
    bool hasLostStart = false;  // the segment that `next` is in
    // With marks as *, erasing A from A* B C* lets B take the mark. Erasing A and B hands on
    // nothing, since C has its own.
    const auto handOnMark = [&hasLostStart](iterator point) {
        if (std::exchange(hasLostStart, false) && !point->NewSegment) {
            BeginSegmentAt(point);
        }
    };
    for (const bool erases : isUnwanted) {
        const iterator point = next++;
        if (erases) {
            hasLostStart |= point->NewSegment;
            point.Chunk()->points.erase(point.Point());
        } else {
            handOnMark(point);
        }
    }
    if (!next.IsEnd()) {
        handOnMark(next);
    }
    // Emptied chunks stay in the list until here, so the chunk of `first` can still be named
    // although its point may be gone.
    Mend(first.Chunk(), next.IsEnd() ? mChunks.end() : std::next(next.Chunk()));
}

void ChunkedPoints_t::Splice(iterator where, ChunkedPoints_t& other, iterator first,
                             iterator last) {
    if (&other == this && (where == first || where == last)) {
        return;
    }
    if (!last.IsEnd() && !last->NewSegment &&
        std::any_of(first, last, [](const Trackpoint_t& point) { return point.NewSegment; })) {
        BeginSegmentAt(last);  // the points before it in its segment leave
    }
    // Cutting moves points to another chunk, so the three places are remembered by number.
    const auto target = where.Index();
    const auto from = first.Index();
    const auto to = last.Index();
    const Chunk_t firstMoved = other.CutBefore(other.begin() + from);
    const Chunk_t behindMoved = other.CutBefore(other.begin() + to);
    const Chunk_t behindTarget = CutBefore(begin() + target);
    mChunks.splice(behindTarget, other.mChunks, firstMoved, behindMoved);
    // Three chunks got a new neighbour in front: the first moved one, the one behind the target
    // and the one behind the hole. Each call mends just that one chunk.
    Mend(firstMoved, firstMoved);
    Mend(behindTarget, behindTarget);
    other.Mend(behindMoved, behindMoved);
}

void ChunkedPoints_t::Reverse() {
    // A mark stands for the gap before its point, and that gap now lies before the neighbour.
    for (iterator point = begin(); point != end(); ++point) {
        // The mark of `next` is read before its own turn to be overwritten. A B C* D becomes A B*
        // C D here, and D C B* A after the turn.
        const iterator next = std::next(point);
        point->NewSegment = next != end() && next->NewSegment;
    }
    mChunks.reverse();
    for (TrackChunk_t& chunk : mChunks) {
        // The repeat has to go while it is still in front; reversing would leave it at the back.
        DropRepeat(chunk);
        chunk.points.reverse();
    }
    MendAll();
}

void ChunkedPoints_t::MendAll() {
    Mend(mChunks.begin(), mChunks.end());
}

bool ChunkedPoints_t::IsFragmented() const {
    constexpr std::size_t cBearableExcess = 20;  // points, on average
    std::size_t excess = 0;
    for (const TrackChunk_t& chunk : mChunks) {
        if (chunk.points.size() < gcChunkSize) {
            return true;
        }
        excess += chunk.points.size() - gcChunkSize;
    }
    // Three chunks of 130 points have an excess of 90, which is more than 60; three of 110 have
    // only 30.
    return excess > cBearableExcess * mChunks.size();
}

void ChunkedPoints_t::Defragment() {
    Chunks_t old = std::exchange(mChunks, {});
    std::vector<TrackChunk_t*> refilled;
    while (!old.empty()) {
        TrackChunk_t& chunk = old.front();
        // A chunk of at most 100 points moves over whole if it starts a segment or the chunk
        // before it is full. Of chunks with 100, 40 and 100 points in one segment, the first two
        // move as they are. The third loses its repeat, gives 60 points to the second, and its
        // other 39 follow a new repeat.
        const bool followsRoom = chunk.hasRepeat && mChunks.back().points.size() < gcChunkSize;
        if (!followsRoom && chunk.points.size() <= gcChunkSize) {
            mChunks.splice(mChunks.end(), old, old.begin());
            continue;
        }
        if (!chunk.hasRepeat) {
            mChunks.emplace_back();
        }
        for (DropRepeat(chunk); !chunk.points.empty();) {
            if (mChunks.back().points.size() == gcChunkSize) {
                ContinueInNewChunk();
            }
            TrackChunk_t& open = mChunks.back();
            open.points.splice(open.points.end(), chunk.points, chunk.points.begin());
            // Points go one at a time, so a chunk is noted only when it differs from the last one
            // noted. Its address holds because list nodes don't move.
            if (refilled.empty() || refilled.back() != &open) {
                refilled.push_back(&open);
            }
        }
        old.pop_front();
    }
    std::ranges::for_each(refilled, &TrackChunk_t::RecalcStats);
}

// Gives the chunk that then begins with the point.
ChunkedPoints_t::Chunk_t ChunkedPoints_t::CutBefore(iterator point) {
    const Chunk_t head = point.Chunk();
    if (point.IsEnd() || point.Point() == head->OwnBegin()) {
        return head;
    }
    const Chunk_t tail = mChunks.emplace(std::next(head));
    tail->splice(tail->points.end(), *head, point.Point(), head->points.end());
    MendHead(tail);
    tail->RecalcStats();
    return tail;
}

void ChunkedPoints_t::ContinueInNewChunk() {
    // Copied first, because back() names the new chunk after the next line.
    const Trackpoint_t repeat = Unmarked(mChunks.back().points.back());
    mChunks.emplace_back().push_back(repeat);
    mChunks.back().hasRepeat = true;
}

void ChunkedPoints_t::BeginSegmentAt(iterator point) {
    point->NewSegment = true;
    // A repeat before this point would bridge the new gap. A mark further inside the chunk is left
    // for Mend() to cut at.
    if (point.Point() == point.Chunk()->OwnBegin()) {
        DropRepeat(*point.Chunk());
    }
}

// Removes the chunks without points of their own, cuts the others before their marked points, and
// puts repeats and statistics right. That includes `last`, whose repeat depends on the chunk before
// it.
void ChunkedPoints_t::Mend(Chunk_t first, Chunk_t last) {
    const Chunk_t stop = last == mChunks.end() ? last : std::next(last);
    while (first != stop) {
        if (first->OwnSize() == 0) {
            first = mChunks.erase(first);
        } else {
            // A cut puts the rest right behind this chunk and before `stop`, so the loop meets it
            // next and cuts it at its own first mark.
            MendHead(first);
            CutAtMark(first);
            (first++)->RecalcStats();
        }
    }
}

// Needs an own point here and, unless the chunk begins a segment, a point in the chunk before.
// Mend() sees to that by erasing empty chunks as it goes forwards.
void ChunkedPoints_t::MendHead(Chunk_t chunk) {
    DropRepeat(*chunk);
    if (chunk == mChunks.begin()) {
        chunk->points.front().NewSegment = false;
    } else if (!chunk->points.front().NewSegment) {
        chunk->points.push_front(Unmarked(std::prev(chunk)->points.back()));
        chunk->hasRepeat = true;
    }
}

// What follows the first mark inside the chunk becomes the next chunk.
void ChunkedPoints_t::CutAtMark(Chunk_t chunk) {
    const auto mark = std::find_if(std::next(chunk->OwnBegin()), chunk->points.end(),
                                   std::mem_fn(&Trackpoint_t::NewSegment));
    if (mark != chunk->points.end()) {
        auto& rest = mChunks.emplace(std::next(chunk))->points;
        rest.splice(rest.end(), chunk->points, mark, chunk->points.end());
    }
}

}  // namespace udb
