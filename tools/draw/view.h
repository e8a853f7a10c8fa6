#pragma once

#include <algorithm>
#include <vector>

#include "engine/core/math/angle.h"
#include "tools/draw/svg.h"

namespace QV {

// Faces in the world as they are seen from afar, each drawn over those behind it.
class SceneView {
 public:
  using Point = CVector3<float>;

  // Looks along a heading, in radians from the X axis, and down by a pitch.
  SceneView(float heading, float pitch)
      : towards{-CosF(heading) * CosF(pitch), -SinF(heading) * CosF(pitch), SinF(pitch)},
        right{SinF(heading), -CosF(heading), 0} {}

  // The light comes over the viewer's left shoulder. A face covers nearer ones up to the distance `lift`.
  void AddFace(const std::vector<Point>& corners, const Point& normal, const CColor& color, float lift = 0) {
    Face& face = faces.emplace_back();
    face.Nearness = lift;
    for (const Point& corner : corners) {
      face.Corners.push_back({corner.Dot(right), -corner.Dot(up)});
      face.Nearness += corner.Dot(towards) / static_cast<float>(corners.size());
    }
    const float shade = 0.4f + 0.6f * std::max(0.0f, normal.Dot(light));
    face.Color = {color.r * shade, color.g * shade, color.b * shade, color.a};
  }

  void AddDisc(const Point& centre, float radius, const CColor& color) {
    std::vector<Point> rim;
    for (float angle = 0; angle < TWO_PI; angle += PI / 8)
      rim.push_back(centre + right * (radius * CosF(angle)) + up * (radius * SinF(angle)));
    AddFace(rim, light, color);
  }

  // Puts the world's origin at a place of the picture.
  void Draw(SvgPicture& picture, const CVector2& origin, float scale) {
    std::ranges::stable_sort(faces, {}, &Face::Nearness);
    for (auto& [corners, nearness, color] : faces) {
      for (CVector2& corner : corners) corner = corner * scale + origin;
      // The stroke closes the gaps between neighbours.
      picture.Add("<polygon points='", corners, "' fill='", color, "' stroke='", color, "' opacity='",
                  color.a, "'/>");
    }
  }

 private:
  struct Face {
    std::vector<CVector2> Corners;
    float Nearness;
    CColor Color;
  };

  Point towards, right, up = towards.Cross(right), light = towards * 0.5f - right * 0.6f + up * 0.6f;
  std::vector<Face> faces;
};

}  // namespace QV
