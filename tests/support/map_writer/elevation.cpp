/*
 * Packs rasters of heights into a DEM subfile. AddLayer cuts a raster into square tiles, and
 * AddRasterTile shifts the samples of each to start at 0 and feeds them row by row to a new
 * Encoder_t. The encoder predicts a sample from its decoded neighbours and writes the error, so
 * its contexts must change in the same order as a reader's. ElevationFile keeps the layers'
 * records back until the data they point to has been placed.
 */
#include <array>
#include <bit>
#include <cstdlib>

#include "support/map_writer/bytes.h"
#include "support/map_writer/side_files.h"

namespace map_writer {
namespace {

using Row_t = std::vector<int>;

// Above all real samples, so that it never becomes the lowest and is cut to the top of the range.
constexpr int cNoData = 1 << 20;
constexpr int cRunOrders[] = {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2,  2,  3,  3,  3,  3,
                              4, 4, 5, 5, 6, 6, 7, 7, 8, 9, 10, 11, 12, 13, 14, 15};

// The maps' reduced form of JPEG-LS.
class Encoder_t {
public:
    // Step needs mNear, so mNear must stay declared before mRange. A maxval of 100 gives the range
    // 101 when near is 0, and 21 when it is 2.
    Encoder_t(int maxval, int near, std::size_t width)
        : mMaxval(maxval),
          mNear(near),
          mRange((maxval + 2 * near) / Step() + 1),
          mAbove(width + 1) {
        const int bpp = std::bit_width<unsigned>(maxval);
        mLimit = 2 * (bpp + std::max(8, bpp));
        mContexts.fill({.a = std::max(2, (mRange + 32) / 64)});
    }

    void Add(Row_t line) {
        // Column 0 is an extra one: the first sample's left neighbour is the sample above it.
        line.insert(line.begin(), mAbove[1]);
        for (std::size_t x = 1; x < line.size(); ++x) {
            if (std::abs(mAbove[x] - line[x - 1]) > mNear) {
                Regular(line[x], line[x - 1], mAbove[x], mAbove[x - 1]);
            } else if ((x = Run(line, x)) < line.size()) {
                Interruption(line[x], line[x - 1], mAbove[x]);
            }
        }
        // By now the row holds decoded values. A reader knows no others, and predicting from the
        // originals would let the two drift apart.
        mAbove = line;
    }

    Bits_t bits;

private:
    struct Context_t {
        int a = 0, n = 1, b = 0;  // in an interruption `b` counts the negative errors

        void Count() {
            if (n == 64) {
                a >>= 1, b >>= 1, n >>= 1;
            }
            ++n;
        }
        int Order(int more = 0) const {
            int k = 0;
            while (n << k < a + more) {
                ++k;
            }
            return k;
        }
    };

    int Step() const { return 2 * mNear + 1; }

    // Changes the sample to what it will be decoded to.
    int Error(int& sample, int prediction, int sign) const {
        // With near 2, sample 17 and prediction 10, the error 7 becomes one step of 5 and the
        // sample 15. The last two lines wrap errors into half the range: of 101 values, 60 becomes
        // -41.
        int error = sign * (sample - prediction);
        error = (error + (error > 0 ? mNear : -mNear)) / Step();
        sample = std::clamp(prediction + sign * error * Step(), 0, mMaxval);
        error += error < 0 ? mRange : 0;
        return error >= (mRange + 1) / 2 ? error - mRange : error;
    }

    void Golomb(int value, int k, int limit) {
        const int qbpp = std::bit_width<unsigned>(mRange - 1);
        // Value 13 with k = 2 gives three zeros, a one and the bits 01. When the zeros would grow
        // too many, a fixed count of them announces the plain value less one, so a code never
        // exceeds the limit.
        const bool escapes = value >> k >= limit - qbpp - 1;
        bits.HighestFirst(1, escapes ? limit - qbpp : (value >> k) + 1);
        bits.HighestFirst(value - escapes, escapes ? qbpp : k);
    }

    void Regular(int& sample, int ra, int rb, int rc) {
        Context_t& c = mContexts[2];
        const int error = Error(sample, std::clamp(ra + rb - rc, 0, mMaxval), ra < rb ? 1 : -1);
        // When errors have leaned to the negative, this swaps the pairs so that -1 gets the
        // shortest code instead of 0. It must use the context as it was before this sample.
        const int coded = mNear == 0 && c.Order() == 0 && 2 * c.b <= -c.n ? -error - 1 : error;
        Golomb(coded >= 0 ? 2 * coded : -2 * coded - 1, c.Order(), mLimit);
        c.b += error * Step();
        c.a += std::abs(error);
        c.Count();
        // Keeps `b` between 1 - n and 0.
        c.b = c.b <= -c.n ? std::max(c.b + c.n, 1 - c.n) : c.b > 0 ? std::min(c.b - c.n, 0) : c.b;
    }

    // Gives the place behind the run.
    std::size_t Run(Row_t& line, std::size_t x) {
        int length = 0;
        for (; x < line.size() && std::abs(line[x] - line[x - 1]) <= mNear; ++x) {
            line[x] = line[x - 1];
            // A one stands for a full stretch, and stretches grow with the index. From index 0, a
            // run of 6 takes five ones: four for single samples and one for two.
            if (++length == 1 << cRunOrders[mRunIndex]) {
                bits.HighestFirst(1, 1);
                length = 0;
                mRunIndex = std::min(mRunIndex + 1, 31);
            }
        }
        if (x < line.size()) {
            // The length is less than a full stretch, so its leading bit is zero and tells a
            // broken run from a full one.
            bits.HighestFirst(length, 1 + cRunOrders[mRunIndex]);
        } else if (length > 0) {
            bits.HighestFirst(1, 1);
        }
        return x;
    }

    void Interruption(int& sample, int ra, int rb) {
        const int type = std::abs(ra - rb) <= mNear;
        Context_t& c = mContexts[type];
        const int error = Error(sample, type ? ra : rb, !type && ra > rb ? -1 : 1);
        const int k = c.Order(type * (c.n / 2));
        const bool map = k == 0 && 2 * c.b < c.n ? error > 0 : error < 0;
        // Of type 1 the error cannot be 0, since such a sample would have continued the run; the
        // codes close that gap by one.
        const int coded = 2 * std::abs(error) - type - map;
        // The limit shrinks by the bits that Run has just spent, so the index may not change
        // before this.
        Golomb(coded, k, mLimit - cRunOrders[mRunIndex] - 1);
        c.b += error < 0;
        c.a += (coded + 1 - type) / 2;
        c.Count();
        mRunIndex = std::max(mRunIndex - 1, 0);
    }

    int mMaxval, mNear, mRange, mLimit = 0, mRunIndex = 0;
    Row_t mAbove;
    std::array<Context_t, 3> mContexts;
};

// The index record: a 3-byte offset, base, range, and one code for no data.
std::string AddRasterTile(std::vector<Row_t> rows, int near, std::string& streams) {
    int low = cNoData, high = -cNoData;
    bool hasGaps = false;
    for (const Row_t& row : rows) {
        for (const int sample : row) {
            hasGaps |= sample == cNoData;
            low = std::min(low, sample);
            high = sample != cNoData ? std::max(high, sample) : high;
        }
    }
    // No data gets the top code, far enough off to survive the loss. With near 1 and samples from
    // 100 to 110 it is 13: heights decode to 11 at most, gaps to 12 at least.
    const int range = high < low ? 0 : high - low + (hasGaps ? 2 * near + 1 : 0);
    const std::string record =
        Number(streams.size(), 3) + Number(low, 2) + Number(range, 2) + Number(hasGaps << 1, 1);
    // A tile of one height, or of gaps alone, is told by its record and has no stream.
    if (range > 0) {
        Encoder_t encoder(range, near, rows[0].size());
        for (Row_t& row : rows) {
            std::ranges::transform(row, row.begin(),
                                   [&](int s) { return std::min(s - low, range); });
            encoder.Add(row);
        }
        streams += encoder.bits.Bytes();
    }
    return record;
}

std::string AddLayer(const Group_t& layer, Subfile_t& dem) {
    Require(!layer.items.empty() && !layer.positions.empty(),
            "a raster needs samples and a corner");
    const int width = layer.items[0].words.size(), height = layer.items.size();
    const int side = layer.Value("side", 64), near = layer.Value("near", 0);
    std::string index, streams;
    for (int top = 0; top < height; top += side) {
        for (int left = 0; left < width; left += side) {
            std::vector<Row_t> rows(std::min(side, height - top));
            for (std::size_t y = 0; y < rows.size(); ++y) {
                for (int x = left; x < std::min(left + side, width); ++x) {
                    const std::string& word = layer.items[top + y].Word(x);
                    rows[y].push_back(word == "none" ? cNoData : NumberOf(word));
                }
            }
            index += AddRasterTile(rows, near, streams);
        }
    }
    // Both places are counted from the present end, so they are taken before Append. The offsets
    // in the index count from the start of the streams.
    const std::string places = Number(dem.End(), 4) + Number(dem.End() + index.size(), 4);
    dem.Append(index + streams);
    const std::int64_t step = layer.Value("step", 1);
    // Sizes and counts are stored less one: 130 rows with side 64 give 1 for the last tile's 2
    // rows, and 2 for 3 tiles.
    return Number(layer.Has("second"), 1) + Number(NumberOf(layer.Word(0)), 1) + Number(side, 4) +
           Number(side, 4) + Number((height - 1) % side, 4) + Number((width - 1) % side, 4) +
           Number(near, 2) + Number((width - 1) / side, 4) + Number((height - 1) / side, 4) +
           Number(0b11110, 2) + Number(8, 2) + places + Number(layer.positions[0].east * 256, 4) +
           Number(layer.positions[0].north * 256, 4) + Number(step * 256, 4) +
           Number(layer.Value("across", step) * 256, 4) + Number(layer.Value("lowest", -32000), 2) +
           Number(layer.Value("highest", 32000), 2);
}

}  // namespace

std::string ElevationFile(const Tile_t& tile, std::size_t base) {
    Subfile_t dem("DEM", 41, base);
    std::string layers;
    for (const Group_t& layer : tile.rasters) {
        layers += AddLayer(layer, dem);
        if (layer.Has("second")) {
            dem.Put(37, Number(1, 4));
        }
    }
    // End is where the layers' records of 60 bytes will begin, so this comes after all data and
    // before they are appended.
    dem.Put(21, Number(tile.Has("feet"), 4) + Number(tile.rasters.size(), 6) + Number(60, 2) +
                    Number(dem.End(), 4));
    dem.Append(layers);
    return layers.empty() ? "" : dem.Bytes();
}

}  // namespace map_writer
