#pragma once
#include <cstdint>
#include <initializer_list>
#include <string_view>

// The layers that nodes stand on, by name. Cameras and lights pick what they see by them, rays what they meet.
// The numbers 5, 22, 23 and 31 have no name: private stages stand there.
namespace Layers {

int Number(std::string_view name);  // -1 if there is none
std::string_view Name(int number);  // empty if it has none
// A bit for each layer that exists; other names are left out.
uint32_t Mask(std::initializer_list<std::string_view> names);

}  // namespace Layers
