#include "support/damaged_input.h"

#include <gtest/gtest.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <new>
#include <optional>
#include <random>

namespace {

std::atomic<std::size_t> gLargestAllocation = 0;
char gDamage[512] = "";  // plain characters, so that a dying process can still print them

void NoteAllocation(std::size_t size) {
    if (size > gLargestAllocation) {
        gLargestAllocation = size;
    }
}

void PrintDamage() {
    [[maybe_unused]] const auto written = write(STDERR_FILENO, gDamage, std::strlen(gDamage));
}

}  // namespace

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)

// The sanitizers have allocators of their own, and call these.
extern "C" void __sanitizer_malloc_hook(const volatile void*, std::size_t size) {
    NoteAllocation(size);
}

extern "C" void __asan_on_error() {
    PrintDamage();
}

extern "C" void __ubsan_on_report() {
    PrintDamage();
}

#else

// Not inlined, or the compiler would take free() for the wrong partner of `new`.
[[gnu::noinline]] void* operator new(std::size_t size) {
    NoteAllocation(size);
    void* memory = std::malloc(std::max<std::size_t>(size, 1));
    if (memory == nullptr) {
        throw std::bad_alloc();
    }
    return memory;
}

[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}

[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

#endif

namespace {

// While it lives, a crash names the damage, and a reader that spins is stopped. The limit
// is in processor time, since a loaded machine can make a sound reader wait for long.
class Watch_t {
public:
    Watch_t(const std::string& damage, int seconds) {
        std::snprintf(gDamage, sizeof gDamage, "The reader died or hung at: %s\n", damage.c_str());
        ProvideSignalStack();
        struct sigaction action = {};
        action.sa_handler = Die;
        action.sa_flags = SA_ONSTACK;
        for (std::size_t i = 0; i < std::size(cSignals); ++i) {
            sigaction(cSignals[i], &action, &sFormer[i]);
        }
        SetTimer(seconds);
        gLargestAllocation = 0;
    }
    ~Watch_t() {
        SetTimer(0);
        Restore();
        gDamage[0] = 0;
    }

private:
    static constexpr int cSignals[] = {SIGPROF, SIGABRT, SIGFPE, SIGSEGV, SIGILL};
    static inline struct sigaction sFormer[std::size(cSignals)];

    // A reader that calls itself without end leaves no room on its own stack.
    static void ProvideSignalStack() {
        static char room[64 * 1024];
        stack_t present = {};
        sigaltstack(nullptr, &present);
        if (present.ss_flags & SS_DISABLE) {  // the sanitizer has one already
            const stack_t own = {room, 0, sizeof room};
            sigaltstack(&own, nullptr);
        }
    }
    static void SetTimer(int seconds) {
        const itimerval timer = {{0, 0}, {seconds, 0}};
        setitimer(ITIMER_PROF, &timer, nullptr);
    }
    static void Restore() {
        for (std::size_t i = 0; i < std::size(cSignals); ++i) {
            sigaction(cSignals[i], &sFormer[i], nullptr);
        }
    }
    static void Die(int signal) {
        PrintDamage();
        Restore();
        raise(signal == SIGPROF ? SIGABRT : signal);  // SIGPROF may have been ignored before
    }
};

// Damages one file. It uses the generator's raw numbers, which every library gives alike.
class Vandal_t {
public:
    Vandal_t(const DamageRun_t& run, unsigned int seed) : mRun(run), mRandom(seed) {}

    // All tell what they did.
    std::string CutOrMutate(std::string& bytes) {
        return Below(mRun.cuts + mRun.mutations) < mRun.cuts ? Cut(bytes, Below(bytes.size()))
                                                             : Mutate(bytes);
    }
    std::string Cut(std::string& bytes, std::size_t round) {
        bytes.resize(bytes.size() <= mRun.cuts ? round : Below(bytes.size()));
        bytes.shrink_to_fit();  // so that the sanitizer sees a read behind the cut
        return "cut to " + std::to_string(bytes.size()) + " bytes";
    }
    std::string Mutate(std::string& bytes) {
        constexpr std::size_t cMostChanges = 3;
        std::string damage = "changed";
        for (std::size_t changes = 1 + Below(cMostChanges); changes > 0; --changes) {
            const std::size_t place = Place(bytes.size());
            const std::string value = Value(bytes[place]).substr(0, bytes.size() - place);
            bytes.replace(place, value.size(), value);
            damage += " at " + std::to_string(place) + " to " + Hex(value);
        }
        return damage;
    }

private:
    std::size_t Below(std::size_t limit) { return mRandom() % limit; }

    std::size_t Place(std::size_t size) {
        if (mRun.places.empty()) {
            return Below(size);
        }
        const DamageRun_t::Range_t& range = mRun.places[Below(mRun.places.size())];
        return std::min(range.begin + Below(range.end - range.begin), size - 1);
    }

    // Small slips reach deep into a reader; the limits of a number break counts and offsets.
    std::string Value(char old) {
        using namespace std::string_literals;
        const std::string values[] = {
            {static_cast<char>(old ^ (1 << Below(8)))},
            {static_cast<char>(old ^ (1 << Below(8)))},
            {static_cast<char>(old + 1)},
            {static_cast<char>(old - 1)},
            {static_cast<char>(mRandom())},
            {static_cast<char>(mRandom())},
            "\0"s,
            "\xff",
            "\0\0\0\0"s,
            "\xff\xff",
            "\xff\xff\xff\xff",
            Below(2) == 0 ? "\xff\xff\xff\x7f" : "\x7f\xff\xff\xff",
        };
        return values[Below(std::size(values))];
    }

    static std::string Hex(const std::string& bytes) {
        std::string hex;
        for (const unsigned char byte : bytes) {
            hex += {"0123456789abcdef"[byte / 16], "0123456789abcdef"[byte % 16]};
        }
        return hex;
    }

    const DamageRun_t& mRun;
    std::mt19937_64 mRandom;
};

int Failures() {
    const testing::TestResult& result =
        *testing::UnitTest::GetInstance()->current_test_info()->result();
    int failures = 0;
    for (int i = 0; i < result.total_part_count(); ++i) {
        failures += result.GetTestPartResult(i).failed();
    }
    return failures;
}

bool Survives(const std::function<void()>& read, const std::string& damage,
              const DamageRun_t& run) {
    SCOPED_TRACE(damage);
    const int formerFailures = Failures();
    const Watch_t watch(damage, run.processorSeconds);
    EXPECT_NO_THROW(read());
    const std::size_t largestAllocation = gLargestAllocation;
    EXPECT_LE(largestAllocation, run.largestAllocation);
    return Failures() == formerFailures;
}

// A run that was asked for by hand, through the environment.
struct LongRun_t {
    unsigned int seed = 0;  // of the first copy; each further one has the next seed
    double seconds = 0;     // for each file
};

std::optional<LongRun_t> AskedLongRun() {
    const char* const seed = std::getenv("DAMAGE_SEED");
    const char* const seconds = std::getenv("DAMAGE_SECONDS");
    if (seed == nullptr && seconds == nullptr) {
        return std::nullopt;
    }
    return LongRun_t{seed == nullptr ? std::random_device()()
                                     : static_cast<unsigned int>(std::strtoul(seed, nullptr, 10)),
                     seconds == nullptr ? 0 : std::strtod(seconds, nullptr)};
}

// Damages `bytes`, calls `read`, and leaves them sound. Tries at least one copy, and goes on after
// a bad one, unless there are so many that further ones would tell nothing new.
void DamageForLong(const std::string& name, std::string& bytes, const std::function<void()>& read,
                   const DamageRun_t& run, const LongRun_t& asked) {
    using Clock_t = std::chrono::steady_clock;
    constexpr int cMostFailures = 20;
    const Clock_t::time_point start = Clock_t::now();
    const std::chrono::duration<double> length(asked.seconds);
    const std::string sound = bytes;
    int failures = 0;
    unsigned int copies = 0;
    do {
        const unsigned int seed = asked.seed + copies++;
        const std::string damage = Vandal_t(run, seed).CutOrMutate(bytes);
        failures +=
            !Survives(read, name + " " + damage + ", DAMAGE_SEED=" + std::to_string(seed), run);
        bytes = sound;
    } while (failures < cMostFailures && Clock_t::now() - start < length);
    std::cout << name << ": " << copies << " damaged copies from DAMAGE_SEED=" << asked.seed
              << " on, " << failures << " failed" << std::endl;
}

// The same with the damage of every ordinary run, up to the first bad copy.
bool SurvivesAll(const std::string& name, std::string& bytes, const std::function<void()>& read,
                 const DamageRun_t& run) {
    if (bytes.empty()) {
        return true;
    }
    if (const std::optional<LongRun_t> asked = AskedLongRun()) {
        DamageForLong(name, bytes, read, run, *asked);
        return true;  // the next file gets its time in any case
    }
    const std::string sound = bytes;
    const std::size_t cuts = std::min(run.cuts, sound.size());
    Vandal_t vandal(run, run.seed);
    for (std::size_t round = 0; round < cuts + run.mutations; ++round) {
        const std::string damage = round < cuts ? vandal.Cut(bytes, round) : vandal.Mutate(bytes);
        if (!Survives(read, name + " " + damage, run)) {
            return false;
        }
        bytes = sound;
    }
    return true;
}

}  // namespace

void ForEachDamaged(const std::string& sound, const std::function<void(const std::string&)>& read,
                    const DamageRun_t& run) {
    std::string bytes = sound;
    SurvivesAll(
        "input", bytes, [&] { read(bytes); }, run);
}

void ForEachDamagedFile(const NamedFiles_t& sound,
                        const std::function<void(const NamedFiles_t&)>& read,
                        const DamageRun_t& run) {
    NamedFiles_t files = sound;
    for (auto& [name, bytes] : files) {
        if (!SurvivesAll(
                name, bytes, [&] { read(files); }, run)) {
            return;
        }
    }
}
