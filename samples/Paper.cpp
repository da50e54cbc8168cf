#include "samples/Samples.h"

namespace {

struct Text {
  float x, y, size;
  bool bold;
  const char* words;
};

constexpr char Ink[] = "0.16 0.20 0.26 rg\n", Accent[] = "0.06 0.58 0.51 rg\n", Sand[] = "0.97 0.94 0.89 rg\n";

std::string Number(float value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.2f", static_cast<double>(value));
  return text;
}

// A hill over the width of the page, as a filled curve.
std::string Hill(float height, float sway, const char* color) {
  return std::string(color) + "0 0 m 0 " + Number(height) + " l 200 " + Number(height + sway) + " 400 " +
         Number(height - sway) + " 595 " + Number(height + sway / 2) + " c 595 0 l f\n";
}

std::string Page(std::initializer_list<Text> texts) {
  std::string page = std::string(Sand) + "0 0 595 842 re f\n" + Hill(120, 60, "0.90 0.78 0.62 rg\n") +
                     Hill(80, -50, "0.49 0.69 0.60 rg\n") + Hill(45, 30, Accent);
  for (const Text& text : texts) {
    page += std::string(text.bold ? Accent : Ink) + "BT /" + (text.bold ? "B " : "R ") + Number(text.size) + " Tf " +
            Number(text.x) + " " + Number(text.y) + " Td (" + text.words + ") Tj ET\n";
  }
  return page;
}

}  // namespace

std::string Samples::Paper() {
  std::string pages[] = {
      Page({{60, 730, 38, true, "Welcome to the studio"},
            {60, 690, 16, false, "This room is yours to try things out."},
            {60, 620, 20, true, "Look around"},
            {60, 592, 14, false, "A picture, a text, a lamp, a sound and a model were placed here for you."},
            {60, 572, 14, false, "Each of them can be moved, changed or taken away."},
            {60, 520, 20, true, "Come together"},
            {60, 492, 14, false, "Whoever opens the same scene meets you in this room."},
            {60, 472, 14, false, "You see and hear each other, and what one of you moves, moves for all."},
            {60, 180, 12, false, "Turn the page"}}),
      Page({{60, 730, 38, true, "Make it your own"},
            {60, 660, 20, true, "1   Place something"},
            {60, 632, 14, false, "Your library holds pictures, films, sounds, documents and models."},
            {60, 580, 20, true, "2   Give it a task"},
            {60, 552, 14, false, "A quiz, an item to find, a guide to talk to: a room becomes an activity."},
            {60, 500, 20, true, "3   Save"},
            {60, 472, 14, false, "What you saved is here again the next time somebody enters."}})};

  std::string file = "%PDF-1.4\n";
  std::vector<size_t> places;
  auto add = [&](const std::string& object) {
    places.push_back(file.size());
    file += std::to_string(places.size()) + " 0 obj\n" + object + "\nendobj\n";
  };
  add("<< /Type /Catalog /Pages 2 0 R >>");
  add("<< /Type /Pages /Kids [5 0 R 7 0 R] /Count 2 >>");
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold >>");
  for (const std::string& page : pages) {
    add("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /R 3 0 R /B 4 0 R >> >>"
        " /Contents " + std::to_string(places.size() + 2) + " 0 R >>");
    add("<< /Length " + std::to_string(page.size()) + " >>\nstream\n" + page + "endstream");
  }
  size_t table = file.size();
  file += "xref\n0 " + std::to_string(places.size() + 1) + "\n0000000000 65535 f \n";
  for (size_t place : places) {
    char line[32];
    std::snprintf(line, sizeof line, "%010zu 00000 n \n", place);
    file += line;
  }
  return file + "trailer\n<< /Size " + std::to_string(places.size() + 1) + " /Root 1 0 R >>\nstartxref\n" +
         std::to_string(table) + "\n%%EOF\n";
}
