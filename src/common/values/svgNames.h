#pragma once

namespace TrelCommon {

// clang-format off
// The names in SVG files that the library knows, separated by commas. The number of a name is its position in
// this list. The list begins with an empty name, which has the number 0.
inline constexpr char svgNames[] =
    /*    0 */ ",svg,rect,line,ellipse,circle,polyline,polygon,g,clipPath,"
    /*   10 */ "defs,image,linearGradient,path,pattern,radialGradient,stop,text,tspan,use,"
    /*   20 */ "symbol,switch,font,font-face,missing-glyph,glyph,marker,a,tref,view,"
    /*   30 */ "desc,fill,fill-rule,fill-opacity,stroke,stroke-width,stroke-linecap,stroke-linejoin,stroke-miterlimit,stroke-dasharray,"
    /*   40 */ "stroke-dashoffset,stroke-opacity,opacity,stop-opacity,style,nonzero,evenodd,butt,round,square,"
    /*   50 */ "miter,bevel,transform,points,class,gradientTransform,clip-path,clip-rule,preserveAspectRatio,text-anchor,"
    /*   60 */ "text-decoration,patternTransform,patternContentUnits,requiredFeatures,requiredExtensions,systemLanguage,units-per-em,ascent,descent,horiz-origin-x,"
    /*   70 */ "horiz-origin-y,horiz-adv-x,vert-origin-x,vert-origin-y,vert-adv-y,display,visibility,marker-start,marker-mid,marker-end,"
    /*   80 */ "markerUnits,refX,refY,markerWidth,markerHeight,orient,gradientUnits,clipPathUnits,patternUnits,userSpaceOnUse,"
    /*   90 */ "objectBoundingBox,font-family,font-size,font-style,font-weight,font-stretch,writing-mode,color,letter-spacing,word-spacing,"
    /*  100 */ "show,new,replace,underline,overline,line-through,stop-color,offset,id,spreadMethod,"
    /*  110 */ "d,x,y,x1,y1,x2,y2,cx,cy,r,"
    /*  120 */ "rx,ry,fx,fy,width,height,version,baseProfile,maskUnits,maskContentUnits,"
    /*  130 */ "viewBox,rotate,unicode,orientation,mask";
// clang-format on

}  // namespace TrelCommon
