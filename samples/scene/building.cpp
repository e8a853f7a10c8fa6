/*
 * Wraps engine calls so that a failed result ends the build with an exception, and makes the small
 * sheets, cards and pictures that the scene's objects carry. A new object is held by a smart
 * pointer, handed to its owner and answered by reference, so callers may use the reference only
 * while that owner keeps the object.
 */
#include "samples/scene/building.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace QV::Sample {

// The default for the location is evaluated at the call, so a failure inside a helper such as Fill
// names the helper, not its caller.
void Check(Result result, std::source_location where) {
  if (result.Failed())
    throw std::runtime_error(std::string(where.function_name()) + " fails in line " +
                             std::to_string(where.line()));
}

void Move(CKeyframeControl& control, Time time, const Vector& from, const Vector& to, float angle,
          const Vector& axis) {
  // Filled within one statement, because the next AddKey may reallocate the vector and leave a
  // kept reference dangling.
  AddKey(control.RtsKeys, 0).Translate = from;
  auto& last = AddKey(control.RtsKeys, time);
  last.Translate = to;
  last.Rotate = CQuaternion::MakeRotationAxis(axis, angle);
}

CKeyframeControl& Place(CSpatial& object, std::u16string_view name, const Vector& place) {
  object.Name = name;
  object.Basis.Translate = place;
  return AddControl<CKeyframeControl>(object);
}

CTriMeshData& MakeSheet(CGeometry& geometry, uint32_t columns, uint32_t rows) {
  const auto data = MakeObject<CTriMeshData>();
  Check(data->XYZ.Set(columns * rows));
  Check(data->Normal.Set(columns * rows));
  // Two triangles per cell: 3 columns by 5 rows give 2 * 4 * 2 = 16. Neither count may be 0, or
  // the unsigned subtraction wraps.
  Check(data->SetTriangleQuantity((columns - 1) * (rows - 1) * 2));
  uint32_t* corner = data->XYZTriIndex.begin();
  for (uint32_t i = 0; i < columns * rows; ++i) {
    const uint32_t column = i % columns, row = i / columns;
    data->XYZ[i] = {static_cast<float>(column), 0, static_cast<float>(row)};
    if (column + 1 == columns || row + 1 == rows) continue;
    // With 3 columns, vertex 0 writes 0, 1, 3 and 1, 4, 3; the last column and row start no cell.
    for (const uint32_t step : {0u, 1u, columns, 1u, columns + 1, columns}) *corner++ = i + step;
  }
  data->NormalTriIndex = data->XYZTriIndex;
  Check(data->ComputeVertexNormals());
  data->UpdateBound();
  Check(geometry.SetSingleGeometryData(data));
  Check(geometry.WorldXYZ.Set(columns * rows));
  Check(geometry.WorldNormal.Set(columns * rows));
  return *data;
}

void MakeCard(CGeometry& geometry) {
  const auto data = MakeObject<CGeometryData>();
  Fill(data->XYZ, {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {1, 0, 1}});
  data->UpdateBound();
  Check(geometry.SetSingleGeometryData(data));
  Check(geometry.ResizeWorldXYZ(data->XYZ.size()));
}

CPointer<CImage> MakePicture(const CColor& color) {
  const auto image = MakeObject<CImage>();
  Check(CreatePixelBuffer(image->QVImage, 4, 4, PF_BGRA8));
  // The fraction is cut off, so 0.5 becomes 127; values must stay within 0 to 1 to fit a byte.
  const auto level = [](float value) { return static_cast<uint8_t>(value * 255); };
  const uint8_t pixel[] = {level(color.b), level(color.g), level(color.r), level(color.a)};
  Check(FillPixelBuffer(image->QVImage, pixel));
  image->EmbedFormat = IFF_PNG;
  return image;
}

}  // namespace QV::Sample
