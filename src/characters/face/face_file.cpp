// characters/face/face_file.cpp
#include "characters/face/face_file.h"

#include <algorithm>

#include "core/byte_reader.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "platform/files.h"
#include "platform/machine.h"
#include "platform/time.h"

namespace {

constexpr size_t kLongestName = 31;
constexpr size_t kLongestPicture = 259;
constexpr size_t kLongestList = 8192;  // far beyond any face; keeps a damaged count from taking the memory
constexpr std::string_view kUnlinkedName = "xxx";

struct Reading {
    GrmFace face;
    int gesture = -1;  // that the parameters belong to
};

using Line = const ParseTokens&;

std::string Name(Line line, int index, size_t longest = kLongestName) {
    return std::string(std::string_view(line.Word(index)).substr(0, longest));
}

GPointF Point(Line line, int first) { return {line.Float(first), line.Float(first + 1)}; }

template <class Element>
void SetCount(std::vector<Element>& list, Line line, size_t longest = kLongestList) {
    if (const auto count = static_cast<size_t>(line.Int(1)); count <= longest) list.resize(count);
}

// Null for an index that the list does not have.
template <class Element>
Element* At(std::vector<Element>& list, int index) {
    return static_cast<size_t>(index) < list.size() ? &list[index] : nullptr;
}

void ReadEyePictures(Reading& in, Line line) {
    if (!*line.Word(1) || !*line.Word(2)) return;
    in.face.eye_picture = Name(line, 1, kLongestPicture);
    in.face.eye_mask = Name(line, 2, kLongestPicture);
}

void ReadVertex(Reading& in, Line line) {
    if (GrmVertex* vertex = At(in.face.vertices, line.Int(1))) *vertex = {Point(line, 2), Name(line, 4)};
}

void ReadTriangle(Reading& in, Line line) {
    if (auto* corners = At(in.face.triangles, line.Int(1))) *corners = {line.Int(2), line.Int(3), line.Int(4)};
}

void ReadGesture(Reading& in, Line line) {
    in.gesture = line.Int(1);
    if (GrmGesture* gesture = At(in.face.gestures, in.gesture)) gesture->name = Name(line, 2);
}

void ReadParameterCount(Reading& in, Line line) {
    if (GrmGesture* gesture = At(in.face.gestures, in.gesture))
        SetCount(gesture->parameters, line, kMaxGestureParameters);
}

void ReadParameter(Reading& in, Line line) {
    GrmGesture* gesture = At(in.face.gestures, in.gesture);
    if (GrmParameter* parameter = gesture ? At(gesture->parameters, line.Int(1)) : nullptr)
        *parameter = {Name(line, 4), Point(line, 2)};
}

constexpr struct {
    const char* word;
    void (*read)(Reading&, Line);
} kKeywords[] = {
    {"basetexture", [](Reading& in, Line l) { in.face.picture = Name(l, 1, kLongestPicture); }},
    {"eyetexture", ReadEyePictures},
    {"vertices", [](Reading& in, Line l) { SetCount(in.face.vertices, l); }},
    {"vertex", ReadVertex},
    {"triangles", [](Reading& in, Line l) { SetCount(in.face.triangles, l); }},
    {"tri", ReadTriangle},
    {"gestures", [](Reading& in, Line l) { SetCount(in.face.gestures, l); }},
    {"gesture", ReadGesture},
    {"parameters", ReadParameterCount},
    {"parm", ReadParameter},
    {"eyesize", [](Reading& in, Line l) { in.face.eye_size = Point(l, 1); }},
    {"eye1center", [](Reading& in, Line l) { in.face.eye_centres[0] = Point(l, 1); }},
    {"eye2center", [](Reading& in, Line l) { in.face.eye_centres[1] = Point(l, 1); }},
    {"eyelimits", [](Reading& in, Line l) { in.face.eye_limits = Point(l, 1); }},
};

void LinkNames(GrmFace& face) {
    std::vector<std::string_view> names = {kUnlinkedName};
    const auto place_of = [&](std::string_view name) {
        return static_cast<size_t>(
            std::ranges::find_if(names, [&](std::string_view listed) { return str_EqualNoCase(listed, name); }) -
            names.begin());
    };
    const auto link_of = [&](std::string_view name) { return static_cast<uint8_t>(place_of(name) % names.size()); };

    for (GrmGesture& gesture : face.gestures) {
        for (GrmParameter& parameter : gesture.parameters) {
            if (place_of(parameter.name) == names.size() && names.size() <= kMaxFaceLinks)
                names.push_back(parameter.name);
            parameter.link = link_of(parameter.name);
        }
    }
    for (GrmVertex& vertex : face.vertices) vertex.link = link_of(vertex.name);
}

GPointF OffsetOf(uint8_t link, const GrmGesture* gesture) {
    if (link == 0 || !gesture) return {};
    const auto found = std::ranges::find(gesture->parameters, link, &GrmParameter::link);
    return found == gesture->parameters.end() ? GPointF{} : found->offset;
}

// So that the reader takes it for one word.
std::string Quoted(const std::string& name) {
    const bool one_word = name.find_first_of(" \t,;") == name.npos && name.find("//") == name.npos;
    return one_word ? name : '"' + name + '"';
}

std::string FormatMesh(const GrmFace& face) {
    std::string text = text_Format("basemesh\r\n  vertices    %d\r\n", {face.vertices.size()});
    for (size_t i = 0; const GrmVertex& vertex : face.vertices)
        text +=
            text_Format("    vertex  %3d  %5.4f  %5.4f  %s\r\n", {i++, vertex.at.x, vertex.at.y, Quoted(vertex.name)});
    text += text_Format("  endvertices\r\n  triangles    %d\r\n", {face.triangles.size()});
    for (size_t i = 0; const auto& [a, b, c] : face.triangles)
        text += text_Format("    tri     %3d   %2d  %2d  %2d\r\n", {i++, a, b, c});
    return text + "  endtriangles\r\nendbasemesh\r\n\r\n";
}

std::string FormatEyes(const GrmFace& face) {
    const auto line = [](const char* word, GPointF value) {
        return text_Format("  %-14s%5.4f  %5.4f\r\n", {word, value.x, value.y});
    };
    return "eyes\r\n" + line("eyesize", face.eye_size) + line("eye1center", face.eye_centres[0]) +
           line("eye2center", face.eye_centres[1]) + line("eyelimits", face.eye_limits) + "endeyes\r\n\r\n";
}

std::string FormatGestures(const GrmFace& face) {
    std::string text = text_Format("gestures  %d\r\n", {face.gestures.size()});
    for (size_t number = 0; const GrmGesture& gesture : face.gestures) {
        if (number > 0) text += "\r\n";
        text += text_Format("    gesture     %2d  %s\r\n    parameters  %2d\r\n",
                            {number++, Quoted(gesture.name), gesture.parameters.size()});
        for (size_t i = 0; const GrmParameter& parameter : gesture.parameters)
            text += text_Format("    parm        %d  %5.4f  %5.4f  %s\r\n",
                                {i++, parameter.offset.x, parameter.offset.y, Quoted(parameter.name)});
    }
    return text + "endgestures\r\n";
}

}  // namespace

std::optional<GrmFace> grm_Load(std::string_view file) {
    Reading in;
    const auto read_line = [&in](const ParseTokens* line, int) {
        for (const auto& keyword : kKeywords) {
            if (line && line->Is(0, keyword.word)) keyword.read(in, *line);
        }
        return 0;
    };
    if (ParseASCIIFile(file, read_line, 0) != 0) return std::nullopt;

    std::erase_if(in.face.triangles, [&](const auto& corners) {
        return std::ranges::any_of(corners, [&](int32_t corner) { return !At(in.face.vertices, corner); });
    });
    LinkNames(in.face);
    return std::move(in.face);
}

std::string grm_Format(const GrmFace& face) {
    return "basetexture    " + Quoted(face.picture) + "\r\neyetexture     " + Quoted(face.eye_picture) + "    " +
           Quoted(face.eye_mask) + "\r\n\r\n\r\n" + FormatMesh(face) + FormatEyes(face) + FormatGestures(face);
}

bool grm_Save(const GrmFace& face, std::string_view path) {
    const PlDateTime now = pl_LocalTime();
    const std::string head =
        text_Format("; GRM File\r\n; Saved on %i/%i/%i, %i:%02i:%02i\r\n; Last edited by %s\r\n\r\n",
                    {now.month, now.day, now.year, now.hour, now.minute, now.second, pl_UserName()});
    return pl_WriteFile(path, AsBytes(head + grm_Format(face)));
}

const GrmGesture* grm_FindGesture(const GrmFace& face, std::string_view name) {
    const auto found = std::ranges::find_if(
        face.gestures, [&](const GrmGesture& gesture) { return str_EqualNoCase(gesture.name, name); });
    return found == face.gestures.end() ? nullptr : &*found;
}

GPointF grm_MovedVertex(const GrmVertex& vertex, const GrmGesture* from, const GrmGesture* to, float progress) {
    const GPointF first = OffsetOf(vertex.link, from), second = OffsetOf(vertex.link, to);
    return {vertex.at.x + (1 - progress) * first.x + progress * second.x,
            vertex.at.y + (1 - progress) * first.y + progress * second.y};
}
