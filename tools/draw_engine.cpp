// Draws what the engine computes, for people to look at: a tree, a terrain, 2D shapes and moving objects.

#include <cstdio>
#include <exception>
#include <filesystem>

#include "tools/draw/svg.h"

int main(int count, char** arguments) try {
  if (count != 2) {
    std::fprintf(stderr, "usage: draw_engine FOLDER\n");
    return 2;
  }
  const std::filesystem::path folder = arguments[1];
  std::filesystem::create_directories(folder);
  constexpr std::pair<const char*, QV::SvgPicture (*)()> pictures[] = {{"tree.svg", QV::DrawTree},
                                                                       {"terrain.svg", QV::DrawTerrain},
                                                                       {"shapes.svg", QV::DrawShapes},
                                                                       {"controls.svg", QV::DrawControls}};
  for (const auto& [name, draw] : pictures) {
    if (draw().Save(folder / name)) continue;
    std::fprintf(stderr, "%s: can't be written\n", (folder / name).c_str());
    return 1;
  }
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
