// platform/gfx/opengl/gl_uniforms.cpp
#include "platform/gfx/opengl/gl_uniforms.h"

#include <algorithm>

#include "core/math/math_float.h"

namespace gfx {
namespace {

// Works out uniforms and constants from the device state and sends a program those it has missed.
// NoteChanges stamps groups of values with a running clock; Send compares the stamps with the time
// of the program's last sending, so one that was idle for a while catches up on everything at
// once. Each uniform has a function in kUniforms that turns state into vectors of four floats.
// When one call joins several draws, Send provides the first, AddDraw collects the others and
// SendFurtherDraws uploads them. The program must be in use by then, as glUniform writes to the
// current one.
struct Inputs {
    const DeviceState& state;
    const VertexLayout& layout;
    const GlProgram& program;
};

using Row = std::array<float, 4>;

// The count is in vectors, not floats; the rows lie one behind the other without gaps.
void SendRows(GLint location, std::span<const Row> rows) { glUniform4fv(location, rows.size(), rows.data()->data()); }

// Enumerators, flags and counts travel as floats because they share vectors with real numbers. The
// step through int is what lets scoped enumerations convert.
template <class Choice>
float AsFloat(Choice choice) {
    return static_cast<float>(static_cast<int>(choice));
}

Row RowOf(const ColorF& color) { return {color.r, color.g, color.b, color.a}; }
// Vectors stand to the left of matrices here, so the dot product with one column gives one
// component of the result.
Row Column(const Mat4& a, int column) { return {a.m[0][column], a.m[1][column], a.m[2][column], a.m[3][column]}; }

// The translation sits in the fourth row: a v[3] of 1 applies it, 0 leaves it out.
Row Times(const Row& v, const Mat4& a) {
    Row product;
    for (int j = 0; j < 4; ++j) product[j] = v[0] * a.m[0][j] + v[1] * a.m[1][j] + v[2] * a.m[2][j] + v[3] * a.m[3][j];
    return product;
}

Row Cross(const Row& a, const Row& b, float scale) {
    return {(a[1] * b[2] - a[2] * b[1]) * scale, (a[2] * b[0] - a[0] * b[2]) * scale,
            (a[0] * b[1] - a[1] * b[0]) * scale, 0};
}

void SendViewport(GLint location, const Inputs& in) {
    const Viewport& port = in.state.viewport;
    // Scales pixels to the range from -1 to 1, which is 2 wide: a width of 800 gives 0.0025 per
    // pixel.
    glUniform4f(location, 2.0f / port.width, 2.0f / port.height, port.x, port.y);
}

// Ten rows: four columns to clip space, three to camera space and three for normals. AddDraw
// stores the same rows for further draws, so both uses share this order.
std::array<Row, kVectorsPerPlace> DescribePlace(const DeviceState& state) {
    const Mat4 to_camera = math_Mat4MulF(state.world, state.view);
    const Mat4 to_clip = math_Mat4MulF(to_camera, state.projection);
    // The fourth number of each is the translation, which Cross leaves out, as normals must not be
    // moved.
    const Row x = Column(to_camera, 0), y = Column(to_camera, 1), z = Column(to_camera, 2);
    // Normals go through the inverse transpose. They are normalised afterwards, so the cofactors and the sign of the
    // determinant will do.
    const Row yz = Cross(y, z, 1);
    // This is the sign of the determinant, negative for a mirroring world. A scale of (-1, 1, 1)
    // gives -1, and the rows then turn the normal (1, 0, 0) into (-1, 0, 0) and keep (0, 1, 0);
    // without the sign both would come out reversed.
    const float sign = x[0] * yz[0] + x[1] * yz[1] + x[2] * yz[2] < 0 ? -1 : 1;
    return {Column(to_clip, 0), Column(to_clip, 1), Column(to_clip, 2), Column(to_clip, 3), x, y, z,
            Cross(y, z, sign),  Cross(z, x, sign),  Cross(x, y, sign)};
}

void SendTransforms(GLint location, const Inputs& in) { SendRows(location, DescribePlace(in.state)); }

// The program multiplies (source, 1) by four columns and divides by the last; all rules come down to the columns.
void DescribeCoordinates(const Inputs& in, int stage, std::span<Row, kVectorsPerCoordinate> rows) {
    constexpr int kSetsOfFixedPath = 4;
    const uint32_t index = in.state.Get(stage, TS::TexCoordIndex),
                   flags = in.state.Get(stage, TS::TextureTransformFlags);
    // The index holds two things: the quotient is the way of generating coordinates, 0 for none,
    // and the remainder is the vertex's set.
    const uint32_t generated = in.layout.pre_transformed ? 0 : index / kCoordCameraNormal;
    const int set = std::min<uint32_t>(index % kCoordCameraNormal, kSetsOfFixedPath - 1);
    // Without the projection bit the flags are a count of coordinates; 0 means that no
    // transformation is wanted.
    const int count = std::min(flags & ~kTransformProjected, kTransformCount4);
    // Vertices already on the screen keep the identity, but the count below still cuts off their
    // columns and chooses the divisor.
    const bool transformed = count > 0 && !in.layout.pre_transformed;

    Mat4 matrix = transformed ? in.state.texture_transforms[stage] : kMat4Identity;
    // A short set is filled up with 1, then 0: the translation of a pair sits in the matrix's third row.
    if (const int size = in.layout.set_sizes[set]; transformed && !generated && size < 3)
        std::ranges::copy(matrix.m[size == 1 ? 1 : 2], matrix.m[3]);
    // Columns past the count become zeros: with a count of 2, the third coordinate is 0. A count
    // of 0 keeps all three, which are then those of the identity.
    for (int column = 0; column < 3; ++column)
        rows[column] = count == 0 || column < count ? Column(matrix, column) : Row{};
    // The divisor is the last coordinate counted, column 2 for a count of 3. Otherwise (0, 0, 0,
    // 1) times (source, 1) gives 1, and the division changes nothing.
    rows[3] = count > 0 && (flags & kTransformProjected) ? Column(matrix, count - 1) : Row{0, 0, 0, 1};
    // Sets are numbered from 0, generated sources from CameraNormal on. CoordinateSource must
    // therefore list those in the order of the quotients.
    rows[4] = {generated ? AsFloat(CoordinateSource::CameraNormal) + generated - 1 : set};
}

void SendCoordinates(GLint location, const Inputs& in) {
    std::array<Row, kStageCount * kVectorsPerCoordinate> rows;
    for (int stage = 0; stage < in.program.coordinate_stages; ++stage)
        DescribeCoordinates(in, stage,
                            std::span(rows).subspan(stage * kVectorsPerCoordinate).first<kVectorsPerCoordinate>());
    // Only the stages that the program reads were filled in; the rest of the array is
    // uninitialised and must not be sent.
    SendRows(location, std::span(rows).first(in.program.coordinate_stages * kVectorsPerCoordinate));
}

void SendLighting(GLint location, const Inputs& in) {
    // A colour that the vertices don't have comes from the material.
    const auto source = [&](RS state) {
        // Unsigned on purpose: a source just below Color1 wraps round to 4294967295 and fails the
        // test for less than 2, so it counts as the material, 0.
        const uint32_t color = in.state.Get(state) - static_cast<uint32_t>(ColorSource::Color1);
        return in.state.Get(RS::ColorVertex) && color < 2 && in.layout.has_color[color] ? AsFloat(in.state.Get(state))
                                                                                        : 0.0f;
    };
    const Material& material = in.state.material;
    const Row sources = {source(RS::DiffuseMaterialSource), source(RS::AmbientMaterialSource),
                         source(RS::EmissiveMaterialSource), AsFloat(in.state.Get(RS::Lighting) != 0)};
    SendRows(location, std::array{RowOf(material.diffuse), RowOf(material.ambient), RowOf(material.emissive),
                                  RowOf(ToColorF(in.state.Get(RS::Ambient))), sources});
}

// A directional light is described as one without a place, a range or a fall-off.
std::array<Row, kVectorsPerLight> DescribeLight(const Light& light, const Mat4& view) {
    constexpr float kEndless = 1e30f;
    // Each type other than Directional is given a place, a range and a fall-off.
    const bool point = light.type != LightType::Directional;
    const float *at = light.position, *way = light.direction, *fall = light.attenuation;
    // The direction is turned round to point towards the light, and its fourth number of 0 keeps
    // the camera's translation out. Row{1} is a constant attenuation of 1 with no part that grows
    // with distance.
    return {Times(point ? Row{at[0], at[1], at[2], 1} : Row{-way[0], -way[1], -way[2], 0}, view),
            Row{light.diffuse.r, light.diffuse.g, light.diffuse.b, point ? light.range : kEndless},
            RowOf(light.ambient), point ? Row{fall[0], fall[1], fall[2]} : Row{1}};
}

void SendLights(GLint location, const Inputs& in) {
    // Lights beyond kMaxActiveLights are dropped in the order of enabled_lights.
    const int count = std::min<int>(in.state.enabled_lights.size(), kMaxActiveLights);
    std::array<Row, 1 + kMaxActiveLights * kVectorsPerLight> rows;
    rows[0] = {AsFloat(count)};
    auto end = rows.begin() + 1;
    for (const int slot : std::span(in.state.enabled_lights).first(count))
        end = std::ranges::copy(DescribeLight(in.state.lights.at(slot).light, in.state.view), end).out;
    // Sends the count and the lights in use, 1 + count * kVectorsPerLight rows; what lies behind
    // is uninitialised.
    SendRows(location, {rows.begin(), end});
}

void SendFog(GLint location, const Inputs& in) {
    constexpr FogRule kRules[] = {FogRule::FromVertex, FogRule::Exp, FogRule::Exp2, FogRule::Linear};  // by Fog
    constexpr float kThinnest = 1e-6f;
    const DeviceState& state = in.state;
    // The table mode wins over the vertex mode. If both are 0, the fog comes from the vertices,
    // and a mode outside kRules switches it off.
    const uint32_t mode = state.Get(RS::FogTableMode) ? state.Get(RS::FogTableMode) : state.Get(RS::FogVertexMode);
    const FogRule rule = state.Get(RS::FogEnable) && mode < std::size(kRules) ? kRules[mode] : FogRule::Off;
    const float end = state.GetFloat(RS::FogEnd), length = end - state.GetFloat(RS::FogStart);
    // A start of 100 and an end of 300 send 300 and 1 / 200 = 0.005. Where both are equal,
    // kThinnest stands in for the length and avoids a division by zero.
    glUniform4f(location, AsFloat(rule), rule == FogRule::Linear ? end : state.GetFloat(RS::FogDensity),
                1 / (length != 0 ? length : kThinnest), AsFloat(state.Get(RS::RangeFogEnable) != 0));
}

// Every comparison is a range of alphas that pass, or, with a third number of 1, that fail.
Row AlphaRange(Compare function, float reference) {
    // Both ends belong to the range. Less with a reference of 128 lets 128 to 255 fail, so 0 to
    // 127 pass; LessEqual lets 0 to 128 pass. Anything not listed passes every alpha.
    switch (function) {
        case Compare::Never: return {0, 255, 1};
        case Compare::Less: return {reference, 255, 1};
        case Compare::Equal: return {reference, reference, 0};
        case Compare::LessEqual: return {0, reference, 0};
        case Compare::Greater: return {0, reference, 1};
        case Compare::NotEqual: return {reference, reference, 1};
        case Compare::GreaterEqual: return {reference, 255, 0};
        default: return {0, 255, 0};
    }
}

void SendPixelValues(GLint location, const Inputs& in) {
    SendRows(
        location,
        std::array{RowOf(ToColorF(in.state.Get(RS::TextureFactor))), RowOf(ToColorF(in.state.Get(RS::FogColor))),
                   AlphaRange(static_cast<Compare>(in.state.Get(RS::AlphaFunc)), in.state.Get(RS::AlphaRef) & 0xFF)});
}

void SendRelief(GLint location, const Inputs& in) {
    std::array<Row, 2 * kStageCount> rows;
    for (int stage = 0; stage < kStageCount; ++stage) {
        // These states hold the bits of floats, so they are reinterpreted rather than converted.
        const auto number = [&](TS state) { return std::bit_cast<float>(in.state.Get(stage, state)); };
        rows[2 * stage] = {number(TS::BumpEnvMat00), number(TS::BumpEnvMat01), number(TS::BumpEnvMat10),
                           number(TS::BumpEnvMat11)};
        rows[2 * stage + 1] = {number(TS::BumpEnvLScale), number(TS::BumpEnvLOffset)};
    }
    SendRows(location, rows);
}

// Those of the first draw. The buffer is new each time, as the card may still read the old one.
void SendConstants(const GlConstants& constants, const float* values) {
    const size_t bytes = constants.count * sizeof(Row);
    glBindBuffer(GL_UNIFORM_BUFFER, constants.buffer);
    // With several draws the buffer is allocated for all of them but filled only for the first: 32
    // vectors and 8 draws make 4096 bytes, of which 512 are written here.
    glBufferData(GL_UNIFORM_BUFFER, bytes * constants.draws, constants.draws == 1 ? values : nullptr, GL_STREAM_DRAW);
    if (constants.draws > 1) glBufferSubData(GL_UNIFORM_BUFFER, 0, bytes, values);
}

// One uniform: the kChanged bits that make its value stale, and the function that works it out
// anew.
struct UniformRow {
    uint32_t depends_on;
    void (*send)(GLint location, const Inputs&);
};

// In the order of kUniformNames.
constexpr std::array<UniformRow, kUniformNames.size()> kUniforms = {{
    {kChangedViewport, SendViewport},
    {kChangedWorld | kChangedCamera, SendTransforms},
    {kChangedCoordinates | kChangedLayout, SendCoordinates},
    {kChangedLighting | kChangedLayout, SendLighting},
    {kChangedLights | kChangedCamera, SendLights},
    {kChangedFog, SendFog},
    {kChangedPixelValues, SendPixelValues},
    {kChangedPixelValues, SendRelief},
}};

// In the order of kConstantBlocks, as are the values in Send.
constexpr std::array<uint32_t, kConstantBlocks.size()> kConstantChanges = {kChangedVertexConstants,
                                                                           kChangedPixelConstants};

}  // namespace

void GlUniforms::NoteChanges(uint32_t changed) {
    // Taken once, so that all groups changed by one call get the same stamp. The clock itself
    // moves only if something here depends on the change; otherwise Send can still return early.
    const uint64_t now = clock_ + 1;
    for (size_t i = 0; i < kUniforms.size(); ++i)
        if (changed & kUniforms[i].depends_on) clock_ = changed_at_[i] = now;
    for (size_t i = 0; i < kConstantChanges.size(); ++i)
        if (changed & kConstantChanges[i]) clock_ = constants_changed_at_[i] = now;
}

void GlUniforms::Send(GlProgram& program, const DeviceState& state, const VertexLayout& layout) const {
    // Nothing has been stamped since this program's last sending.
    if (program.uniforms_sent_at == clock_) return;
    const Inputs inputs = {state, layout, program};
    // With the clock at 6, a program last served at 4 gets the groups stamped 5 and 6, one served
    // at 5 only the latter. A new program stands at 0 and gets all that were ever stamped.
    for (size_t i = 0; i < kUniforms.size(); ++i)
        if (changed_at_[i] > program.uniforms_sent_at && program.locations[i] >= 0)
            kUniforms[i].send(program.locations[i], inputs);
    const float* const values[] = {state.vertex_constants[0], state.pixel_constants[0]};
    for (size_t i = 0; i < program.constants.size(); ++i)
        if (constants_changed_at_[i] > program.uniforms_sent_at && program.constants[i].buffer)
            SendConstants(program.constants[i], values[i]);
    program.uniforms_sent_at = clock_;
}

// Call it for each draw after the first. The values are copied, so the state may change before
// SendFurtherDraws. A program that doesn't tell draws apart adds nothing.
void GlUniforms::AddDraw(const GlProgram& program, const DeviceState& state) {
    if (program.further_places >= 0) {
        const auto place = DescribePlace(state);
        further_draws_.insert(further_draws_.end(), place.begin(), place.end());
    } else if (program.TellsDrawsApart()) {
        const auto& constants = state.vertex_constants;
        for (int n = 0; n < program.constants[0].count; ++n) further_draws_.push_back(std::to_array(constants[n]));
    }
}

void GlUniforms::SendFurtherDraws(const GlProgram& program) {
    if (program.further_places >= 0) {
        SendRows(program.further_places, further_draws_);
    } else if (program.TellsDrawsApart()) {
        glBindBuffer(GL_UNIFORM_BUFFER, program.constants[0].buffer);
        // Starts behind the constants of the first draw, at byte 512 for a count of 32. Send must
        // have run before, as its new buffer would discard these; the collected rows must fit in
        // the draws the buffer was made for.
        glBufferSubData(GL_UNIFORM_BUFFER, program.constants[0].count * sizeof(Row),
                        further_draws_.size() * sizeof(Row), further_draws_.data());
    }
    // Otherwise the next call would send these draws again in front of its own.
    further_draws_.clear();
}

}  // namespace gfx
