#pragma once

#include "ImageIOInitialize.h"
#include "ImageViewCanvas.h"
#include "ProgramUpToCommands.h"
#include "support.h"

class CanvasTest : public TestWithFolder, protected ProgramUpToCommands {
protected:
    CanvasTest() { KXImageIO::ImageIOInitialize(); }

    // Every pixel tells where it is.
    static QImage picture(QSize size = {250, 200})
    {
        QImage picture(size, QImage::Format_RGB32);
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x)
                picture.setPixelColor(x, y, QColor(x % 256, y % 256, 0));
        }
        return picture;
    }

    std::shared_ptr<IVImage> makeImage(const std::string &name, const QImage &pixels = picture()) const
    {
        pixels.save((folder / name).c_str());
        return IVImage::imageWithPath(folder / name);
    }

    static bool becomesSharp(ImageViewCanvas &canvas)
    {
        return waitFor([&] {
            canvas.viewport()->grab();
            return canvas.drawable() && canvas.drawable()->isSharp();
        });
    }
};
