#pragma once

#include <cstdint>
#include <string>

// The computer and its system, as far as reports tell about them. What the system does not say is
// empty or 0.
namespace plat::machine {

std::string SystemName();     // "Debian GNU/Linux 12"
std::string KernelName();     // "Linux"
std::string KernelRelease();  // "6.1.0-18-amd64"
std::string Architecture();   // "x86_64"
std::string Model();
std::string SerialNumber();  // most systems tell it to their administrator only

std::string ProcessorName();
int Processors();          // those that run programs
int PhysicalProcessors();  // without those that share their core with another
double ProcessorHertz();
std::uint64_t MemoryBytes();

bool IsOnBattery();
bool HasDisplay();  // somebody can see windows

}  // namespace plat::machine
