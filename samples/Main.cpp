#include <cstdio>
#include <future>

#include "base/data/Assets.h"
#include "base/data/Files.h"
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
              write("melody.wav", Samples::Sound(Samples::Melody())) && write("welcome.pdf", Samples::Paper(false)) &&
              write("bienvenue.pdf", Samples::Paper(true)) && Samples::SaveFilm(folder + "sunrise.mp4");
  PersonLook mila{.height = 1.69f,
                  .head = PersonLook::Heart,
                  .eyes = PersonLook::Almond,
                  .nose = PersonLook::Pert,
                  .brows = PersonLook::High,
                  .hair = PersonLook::Bob,
                  .top = PersonLook::Stripes,
                  .hairColor = Color::Hex(0x3A2419),
                  .shirt = Color::Hex(0xF0B548)};
  PersonLook jonas{.height = 1.82f,
                   .head = PersonLook::Square,
                   .nose = PersonLook::Broad,
                   .brows = PersonLook::Bushy,
                   .hair = PersonLook::Curls,
                   .top = PersonLook::Hood,
                   .skin = Color::Hex(0xA8714A),
                   .hairColor = Color::Hex(0x1F1612),
                   .shirt = Color::Hex(0x36415A)};
  std::vector<std::future<bool>> visitors;  // whom people can choose to look like, and characters in ready-made spaces
  for (uint32_t number : {3, 4, 5, 6, 8, 12, 15, 16, 19, 21, 22, 48, 51, 71, 73, 76, 96, 100}) {
    visitors.push_back(std::async(std::launch::async, [&folder, number] {
      return Samples::SavePerson(folder + "visitor-" + std::to_string(number), PersonLook::Number(number));
    }));
  }
  for (std::future<bool>& visitor : visitors) good &= visitor.get();
  good = good && write("sunrise-wide.png", Bytes(Samples::Sunrise(960, 540, 0.7f).EncodePng())) &&
         Samples::SavePerson(folder + "template", PersonLook()) && Samples::SavePerson(folder + "mila", mila) &&
         Samples::SavePerson(folder + "jonas", jonas);
  for (const char* cover : Samples::Covers) {  // pictures of the first spaces
    std::string file = Assets::Read(std::string("catalogue/covers/") + cover + ".webp").value_or("");
    Pixels picture;
    good = good && Pixels::Decode({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, picture).empty() &&
           picture.SavePng(folder + "cover-" + cover + ".png");
  }
  for (const std::string motion : {"star_jump", "curtain_call"}) {  // as somebody brought them from another program
    for (const char* end : {".fbx", ".vmotion"})
      good = good && write((motion + end).c_str(), Assets::Read("catalogue/motions/" + motion + end).value_or(""));
  }
  good = good && Samples::SaveVoices(folder);
  return good && Samples::SaveCatalogue(folder) ? 0 : 1;
}
