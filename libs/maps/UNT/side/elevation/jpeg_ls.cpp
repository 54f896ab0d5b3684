/*
 * Turns a bare stream of bits into lines of samples, each predicted from the line above and the
 * sample to the left. UTL_jls_read_to_line() starts anew or goes on until the wanted row is
 * current. Each line gets its own LineDecoder_t, which copies the coding state in and hands it
 * back at the end, so unused bits, statistics and the run index carry over from line to line. A
 * failure sets `lines_done` to 0, and the next read then starts from the top.
 */
#include "UNT/side/elevation/jpeg_ls.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <iterator>

namespace unt {
namespace {

// At run index i, a one bit stands for 1 << J[i] equal samples: one at index 0, 16 at index 16.
constexpr int J[] = {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2,  2,  3,  3,  3,  3,
                     4, 4, 5, 5, 6, 6, 7, 7, 8, 9, 10, 11, 12, 13, 14, 15};
constexpr int cLastRunIndex = std::ssize(J) - 1;
constexpr int cReset = 64;
constexpr int cRegisterBits = 64;
// Samples of 16 bits never need more than 17. The limit keeps a damaged stream's sums in range.
constexpr int cLargestGolombOrder = 20;

struct Parameters_t {
    explicit Parameters_t(const JlsStream_t& stream)
        : maxval(stream.maxval),
          near(stream.near),
          step(2 * near + 1),
          range((maxval + 2 * near) / step + 1),
          qbpp(std::bit_width(static_cast<unsigned>(range - 1))) {
        const int bpp = std::bit_width(stream.maxval);
        // For a maxval of 20, bpp is 5 and the limit 2 * (5 + 8) = 26.
        limit = 2 * (bpp + std::max(8, bpp));
    }

    int maxval, near, step, range, qbpp, limit;
};

// The smallest k with n << k >= a.
int GolombOrder(std::uint32_t n, std::uint32_t a) {
    // The difference in bit widths is either right or one too small. For n = 3, a = 10 it gives 2,
    // and 12 >= 10. For n = 2, a = 9 it also gives 2, but 8 < 9, so the result is 3.
    const int k = std::max(0, std::countl_zero(n) - std::countl_zero(a));
    return k + (n << k < a);
}

// Decodes one line. Nothing else reads the file meanwhile, so it may hold on to the file's buffer.
// After a failure it goes on with zeros to the end of the line, where the status is looked at.
class LineDecoder_t : public JlsCoding_t {
public:
    LineDecoder_t(const File_t& file, const UTL_jls_expand_type& decoder)
        : JlsCoding_t(decoder.coding), mFile(file), mIs(decoder.stream) {}

    Status_t Decode(const std::uint16_t* above, std::uint16_t* line, int width) {
        // The first sample has no left neighbour, so the one above it stands in. The next line
        // finds this value at above[0], as the corner of its own first sample.
        line[0] = above[1];
        for (int x = 1; x <= width && mStatus == Status_t::Ok;) {
            const int ra = line[x - 1];
            if (std::abs(above[x] - ra) > mIs.near) {
                line[x] = RegularSample(ra, above[x], above[x - 1]);
                ++x;
                continue;
            }
            // A run that reaches the end of the line has no interruption sample behind it. A
            // length of 0 is valid: the sample at x then interrupts at once.
            const int length = RunLength(width + 1 - x);
            std::fill_n(line + x, length, ra);
            x += length;
            if (x <= width) {
                line[x] = InterruptionSample(ra, above[x]);
                ++x;
            }
        }
        return mStatus;
    }

private:
    int Fail(Status_t status) {
        // The first failure stays, whatever the zeros that follow it lead to.
        mStatus = mStatus == Status_t::Ok ? status : mStatus;
        return 0;
    }

    void LoadBits() {
        // Running out of bytes is no failure yet: the last code may already be loaded. Those who
        // need more bits check `bit_count` afterwards.
        for (; bit_count <= cRegisterBits - 8; bit_count += 8, ++next_byte) {
            if (mReady.empty() && (mReady = mdb_get_fbuf(mFile, next_byte)).empty()) {
                return;
            }
            bits |= std::uint64_t{mReady.front()} << (cRegisterBits - 8 - bit_count);
            mReady = mReady.subspan(1);
        }
    }

    // Two shifts, because one by the register's whole width is not defined.
    int TakeBits(int count) {
        if (bit_count < count) {
            LoadBits();
            if (bit_count < count) {
                return Fail(Status_t::Failure);
            }
        }
        const int value = static_cast<int>(bits >> 1 >> (cRegisterBits - 1 - count));
        bits <<= count;
        bit_count -= count;
        return value;
    }

    // Takes the zeros and the one behind them. No more than `most` are counted.
    int TakeUnary(int most) {
        int zeros = 0;
        // Bits below the loaded ones are zero too, so an empty register means that all `bit_count`
        // loaded bits are zeros. Capping the count here keeps it from growing with a long stretch
        // of zero bytes.
        while (bits == 0) {
            zeros = std::min(zeros + bit_count, most);
            bit_count = 0;
            LoadBits();
            if (bit_count == 0) {
                return Fail(Status_t::Failure);
            }
        }
        const int more = std::countl_zero(bits);
        bits = bits << more << 1;
        bit_count -= more + 1;
        return std::min(zeros + more, most);
    }

    int TakeGolomb(int k, int limit) {
        if (k > cLargestGolombOrder) {
            return Fail(Status_t::Full);
        }
        // A prefix this long announces a value stored plainly in qbpp bits, less one. With limit
        // 26 and qbpp 5 that is 20 zeros. Otherwise prefix 3 and the bits 01 give 3 << 2 | 1 = 13
        // for k = 2. After a long run the reduced limit can fall short of qbpp + 1, hence the
        // lower bound.
        const int escape = std::max(0, limit - mIs.qbpp - 1);
        const int prefix = TakeUnary(escape);
        return prefix < escape ? prefix << k | TakeBits(k) : TakeBits(mIs.qbpp) + 1;
    }

    std::uint16_t Reconstructed(int prediction, int error) const {
        // Errors are stored modulo the range: with maxval 20, near 0 and prediction 18, an error
        // of 5 gives 23 and wraps to 2. The final clamp holds for damaged streams, where one wrap
        // may not be enough.
        std::int64_t sample = prediction + std::int64_t{error} * mIs.step;
        if (sample < -mIs.near) {
            sample += mIs.range * mIs.step;
        } else if (sample > mIs.maxval + mIs.near) {
            sample -= mIs.range * mIs.step;
        }
        return static_cast<std::uint16_t>(std::clamp<std::int64_t>(sample, 0, mIs.maxval));
    }

    std::uint16_t RegularSample(int ra, int rb, int rc) {
        const int k = GolombOrder(regular.n, regular.a);
        const int mapped = TakeGolomb(k, mIs.limit);
        int error = mapped >> 1 ^ -(mapped & 1);  // 0, -1, 1, -2 …
        // When errors lean to the negative, 0 and -1 trade places, as do 1 and -2, so that -1 has
        // the shortest code.
        if (k == 0 && mIs.near == 0 && 2 * regular.b <= -regular.n) {
            error = -(error + 1);
        }
        // The statistics take the error before its sign is turned, and only after k and the swap
        // were chosen from the old ones.
        LearnRegular(error);
        return Reconstructed(std::clamp(ra + rb - rc, 0, mIs.maxval), ra < rb ? error : -error);
    }

    void LearnRegular(int error) {
        auto& [a, n, b] = regular;
        b += std::int64_t{error} * mIs.step;
        a += std::abs(error);
        // Halving at 64 lets recent errors weigh more than old ones.
        if (n == cReset) {
            a >>= 1;
            b >>= 1;
            n >>= 1;
        }
        ++n;
        // Brings b back to between 1 - n and 0. For n = 4, -6 becomes -2 and 3 becomes -1; -9
        // becomes -5 and is clamped to -3.
        b += b <= -n ? n : b > 0 ? -n : 0;
        b = std::clamp<std::int64_t>(b, 1 - n, 0);
    }

    int RunLength(int room) {
        int length = 0;
        while (TakeBits(1) == 1) {
            length += 1 << J[run_index];
            // The index grows only for a segment that fits whole. With room 5 from index 0, four
            // ones give 4 samples and index 4; a fifth adds 2, overshoots, and leaves the index
            // there.
            run_index += length <= room && run_index < cLastRunIndex;
            if (length >= room) {
                return room;
            }
        }
        length += TakeBits(J[run_index]);
        return length <= room ? length : Fail(Status_t::Full);
    }

    std::uint16_t InterruptionSample(int ra, int rb) {
        // Type 1 means that left and above agree, so the error can't be 0, or the run would have
        // gone on; `mapped + type` skips that value. With k = 1, a mapped 5 gives size 3 and error
        // 3.
        const int type = std::abs(ra - rb) <= mIs.near;
        auto& [a, n, nn] = interruption[type];
        const int k = GolombOrder(n, a + type * (n >> 1));
        const int mapped = TakeGolomb(k, mIs.limit - J[run_index] - 1);
        const bool map = (mapped + type) % 2 != 0;
        const int size = (mapped + type + map) / 2;
        const int error = map == (k != 0 || 2 * nn >= n) ? -size : size;

        nn += error < 0;
        a += (mapped + 1 - type) >> 1;
        if (n == cReset) {
            a >>= 1;
            n >>= 1;
            nn >>= 1;
        }
        ++n;
        // Lowered only now, because the limit above needs the index that the run ended with.
        run_index -= run_index > 0;
        return type == 1 ? Reconstructed(ra, error) : Reconstructed(rb, ra > rb ? -error : error);
    }

    const File_t& mFile;
    const Parameters_t mIs;
    Bytes_t mReady;  // from `next_byte` on
    Status_t mStatus = Status_t::Ok;
};

void utl_jls_init_expand_vars(UTL_jls_expand_type& decoder) {
    const int a = std::max(2, (Parameters_t(decoder.stream).range + 32) >> 6);
    decoder.coding = {};
    decoder.coding.next_byte = decoder.stream.pos;
    decoder.coding.regular.a = a;
    decoder.coding.interruption.fill({.a = a});
    decoder.lines_done = 0;
    // Samples use indexes 1 to width. The extra one keeps above[1] valid even for a width of 0.
    decoder.current.assign(decoder.stream.width + 2, 0);
    decoder.above = decoder.current;
}

Status_t UTL_jls_decode_nxt_line(const File_t& file, UTL_jls_expand_type& decoder) {
    decoder.above.swap(decoder.current);
    LineDecoder_t line(file, decoder);
    const Status_t status =
        line.Decode(decoder.above.data(), decoder.current.data(), decoder.stream.width);
    // Copies back just the JlsCoding_t part of the line decoder.
    decoder.coding = line;
    decoder.lines_done = status == Status_t::Ok ? decoder.lines_done + 1 : 0;
    return status;
}

// The line above the first is all zeros.
Status_t UTL_jls_decode_first_line(const File_t& file, UTL_jls_expand_type& decoder) {
    utl_jls_init_expand_vars(decoder);
    return UTL_jls_decode_nxt_line(file, decoder);
}

}  // namespace

Status_t UTL_jls_read_to_line(const File_t& file, UTL_jls_expand_type& decoder, std::uint32_t row) {
    if (row >= decoder.stream.height) {
        return Status_t::NotFound;
    }
    // A row equal to the current one costs nothing. The one before it is decoded anew, although
    // `above` may still hold it, so callers can ask HoldsRow() first.
    if (decoder.lines_done == 0 || row + 1 < decoder.lines_done) {
        UNT_TRY(UTL_jls_decode_first_line(file, decoder));
    }
    while (decoder.lines_done <= row) {
        UNT_TRY(UTL_jls_decode_nxt_line(file, decoder));
    }
    return Status_t::Ok;
}

}  // namespace unt
