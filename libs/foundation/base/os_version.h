#pragma once

// Whether the system has what these releases of a desktop platform brought, oldest first. Every
// system that we run on has all of it.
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
