#pragma once

#include <string>

// The mirror is a folder on this computer for the copies of a storage's files. It holds only those
// that somebody has asked for.
namespace mtp {

struct Object_t;

// Where this program keeps its mirrors; ends in "/". Each running one has a folder of its own.
const std::wstring& MirrorRoot();

// A name as one step of a path on our disk. Most stay as they are; one that the disk would not take
// or that would lead elsewhere is shortened or escaped, and gets a mark that keeps it apart.
std::wstring MirrorName(const std::wstring& name);
// Where the copy of the object at that absolute path lies.
std::wstring MirrorPath(const std::wstring& path);

// Makes the folder, or an empty file unless there is one.
void CreateDummyFile(const Object_t& object);

}  // namespace mtp
