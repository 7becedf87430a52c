// ConvolutionKernel: a square of weights with a name, and the 35 that the program knows.
#pragma once

#include <QString>

#include <array>
#include <span>

namespace orv {

struct ConvolutionKernel {
    enum Known { Blur3 = 0, EdgeDetect3 = 3, SobelNorth = 8, KnownCount = 35 };

    ConvolutionKernel() = default;
    explicit ConvolutionKernel(Known known);

    QString name;                 // empty: that of the known kernel `id`
    std::array<int, 49> matrix{}; // row after row, without gaps
    int size = 3, factor = 1, bias = 0;
    int id = -1; // of the known kernel that it was made from

    [[nodiscard]] QString Name() const;
    [[nodiscard]] bool HasValidSize() const { return size >= 1 && size <= 7 && size % 2 == 1; }
    [[nodiscard]] std::span<const int> Cells() const
    {
        return {matrix.data(), HasValidSize() ? size_t(size * size) : 0};
    }
    void Clamp();

    bool operator==(const ConvolutionKernel& other) const; // the name doesn't count
};

// False leaves the kernel as it was.
bool GetConvolutionKernel(ConvolutionKernel& kernel, int id);
bool ConvolutionKernelFromText(const QString& text, ConvolutionKernel& kernel); // keeps the id

// "name,size,cells…,factor,bias"
[[nodiscard]] QString ConvolutionKernelToText(const ConvolutionKernel& kernel);

} // namespace orv
