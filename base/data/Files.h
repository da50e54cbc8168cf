#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files on this device. What goes wrong is said in the log; a missing file is no fault.
namespace Files {

std::string WhyNot();  // what stood in the way of the last call on this thread that failed

constexpr size_t Large = 256 << 20;

// None if it is missing, unreadable or larger than the limit, which is checked first.
std::optional<std::string> Read(const std::string& path, size_t most = Large);
// Whole or not at all: written aside, then put in place. Makes the folders it needs.
// `Lasting` waits for the disk, for what must survive a power cut.
enum Care { Usual, Lasting };
bool Write(const std::string& path, std::string_view content, Care care = Usual);
// The same with a file, or a part of one that is open, which is never in memory.
bool Copy(const std::string& from, const std::string& to, Care care = Usual);
bool CopyPart(int file, uint64_t at, uint64_t length, const std::string& to, Care care = Usual);
bool Append(const std::string& path, std::string_view content);  // whole or not at all, too

// Whether something could not be written since the last call because there was no room left. From any thread.
bool WasFull();
void SetRoom(int64_t bytes);  // for tests: as if the disk had room for so many more

bool Exists(const std::string& path);
uint64_t Size(const std::string& path);                    // 0 if missing
bool Remove(const std::string& path);                      // a file, or a folder with all that it holds
std::vector<std::string> List(const std::string& folder);  // names, sorted, without those written aside

// The folder of this person's settings, caches and saved files. `QUELT_DATA` or `--profile` choose another one.
std::string Data();
std::string Temporary();
// A name puts it beside the usual folder, a path says it all.
void UseProfile(std::string_view nameOrPath);

}  // namespace Files
