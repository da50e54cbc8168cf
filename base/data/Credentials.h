#pragma once
#include <string>
#include <string_view>

// Tokens and other secrets, kept by the system's secret service. Where none runs, they last as long as the
// program. Main thread; the service itself is only ever asked beside it.
namespace Credentials {

void Prepare();  // asks the service for everything it keeps for us, so that the first Get need not wait
bool Last();     // beyond this run
std::string Get(std::string_view key);  // empty if there is none
void Set(std::string_view key, std::string_view value);
void Remove(std::string_view key);

}  // namespace Credentials
