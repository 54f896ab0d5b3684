#pragma once

// Checks for releases of another desktop platform, oldest first. All of them return true here.
namespace base::system {

constexpr bool OsVersionIsLeopardOrGreater() {
    return true;
}
constexpr bool OsVersionIsSnowLeopardOrGreater() {
    return true;
}
constexpr bool OsVersionIsLionOrGreater() {
    return true;
}
constexpr bool OsVersionIsMountainLionOrGreater() {
    return true;
}
constexpr bool OsVersionIsMavericksOrGreater() {
    return true;
}
constexpr bool OsVersionIsYosemiteOrGreater() {
    return true;
}
constexpr bool OsVersionIsElCapitanOrGreater() {
    return true;
}
constexpr bool OsVersionIsSierraOrGreater() {
    return true;
}

}  // namespace base::system
