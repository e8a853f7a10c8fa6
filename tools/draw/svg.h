#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <vector>

#include "engine/core/math/rounding.h"
#include "engine/core/math/vector.h"

namespace QV {

// Points and colours as SVG's attributes have them.
inline std::ostream& operator<<(std::ostream& text, const CVector2& point) {
  return text << point.x << ',' << point.y << ' ';
}
inline std::ostream& operator<<(std::ostream& text, const std::vector<CVector2>& points) {
  for (const CVector2& point : points) text << point;
  return text;
}
inline std::ostream& operator<<(std::ostream& text, const CColor& color) {
  const auto byte = [](float part) { return RoundToInt(part * 255); };
  return text << "rgb(" << byte(color.r) << ',' << byte(color.g) << ',' << byte(color.b) << ')';
}

// A picture in vector graphics, drawn from back to front, with the origin in its upper left corner.
class SvgPicture {
 public:
  SvgPicture(int width, int height) {
    body.precision(5);
    Add("<svg xmlns='http://www.w3.org/2000/svg' width='", width, "' height='", height,
        "' font-family='sans-serif' font-size='12'>");
    Add("<rect width='100%' height='100%' fill='#f4f6f8'/>");
  }

  // An element, or a part of one.
  template <typename... Parts>
  void Add(const Parts&... parts) {
    (body << ... << parts) << '\n';
  }

  bool Save(const std::filesystem::path& path) const {
    std::ofstream file(path);
    file << body.view() << "</svg>\n";
    file.close();
    return file.good();
  }

 private:
  std::ostringstream body;
};

SvgPicture DrawTree();
SvgPicture DrawTerrain();
SvgPicture DrawShapes();
SvgPicture DrawControls();

}  // namespace QV
