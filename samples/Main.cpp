#include <cstdio>

#include "base/Files.h"
#include "engine/people/PersonModel.h"
#include "samples/Samples.h"

namespace {

std::string_view Bytes(const std::vector<uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

// quelt-samples FOLDER: the files with which a new service begins.
int main(int count, char** values) {
  if (count != 2) {
    std::fputs("quelt-samples FOLDER\n", stderr);
    return 1;
  }
  std::string folder = std::string(values[1]) + "/";
  auto write = [&folder](const char* name, std::string_view bytes) { return Files::Write(folder + name, bytes); };
  bool good = write("sunrise.png", Bytes(Samples::Sunrise(720, 960, 0.55f).EncodePng())) &&
              write("melody.wav", Samples::Melody()) && write("welcome.pdf", Samples::Paper()) &&
              Samples::SaveFilm(folder + "sunrise.mp4");
  PersonLook mila = PersonLook::Number(4), jonas = PersonLook::Number(11);
  good = good && write("template.glb", Bytes(PersonModel(PersonLook()).Glb())) &&
         write("mila.glb", Bytes(PersonModel(mila).Glb())) && write("jonas.glb", Bytes(PersonModel(jonas).Glb()));
  return good ? 0 : 1;
}
