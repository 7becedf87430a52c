<?xml version="1.0" encoding="UTF-8"?>
<!-- What the pages of all styles are made of. A page sets "prefix", the way back to the album's folder. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:output method="html" encoding="UTF-8" doctype-system="about:legacy-compat" indent="no"/>

<xsl:variable name="album" select="/Doc"/>
<xsl:variable name="words" select="/Doc/Translations"/>
<xsl:variable name="pictures" select="/Doc/ImagePages/Page"/>
<xsl:variable name="sheets" select="/Doc/ThumbnailPages/Page"/>
<!-- The pictures of a sheet, however the style arranges them. -->
<xsl:variable name="picturesInSheet" select="count($sheets[1]/Item | $sheets[1]/Column | $sheets[1]/Row[not(Column)] | $sheets[1]/Row/Column)"/>

<xsl:template name="head">
  <xsl:param name="title"/>
  <head>
    <title>
      <xsl:if test="$title != ''"><xsl:value-of select="$title"/> – </xsl:if>
      <xsl:value-of select="$album/TitleBarText"/>
    </title>
    <meta name="viewport" content="width=device-width, initial-scale=1"/>
    <link rel="icon" href="data:,"/>
    <link rel="stylesheet" href="{$prefix}style/album.css"/>
    <link rel="stylesheet" href="{$prefix}style/look.css"/>
    <style>:root{<xsl:for-each select="$album/Colors/*">--<xsl:value-of select="TagName"/>:#<xsl:value-of select="ColorValue"/>;</xsl:for-each>
      <xsl:for-each select="$album/Fonts/*">
        <!-- A name in a style sheet: without the characters that could end it. -->
        <xsl:variable name="family" select="translate(Family, '&quot;\&lt;&gt;{};&#10;&#13;', '')"/>
        <xsl:value-of select="concat('--', TagName, '-family:&quot;', $family, '&quot;;--', TagName, '-size:', Size div 16, 'rem;--', TagName, '-colour:#', ColorValue, ';')"/>
      </xsl:for-each>}</style>
    <script defer="defer" src="{$prefix}style/album.js" data-root="{$prefix}" data-delay="{$album/SlideshowDelay}"
      data-words="{$words/Slideshow}|{$words/Previous}|{$words/Stop}|{$words/Next}"></script>
  </head>
</xsl:template>

<!-- Header and footer: a picture, and what the person wrote. -->
<xsl:template name="logo">
  <xsl:if test="UseImage != 0 and ImagePath != ''">
    <img class="logo" src="{$prefix}{ImagePath}" alt=""/>
  </xsl:if>
</xsl:template>

<xsl:template name="facts">
  <xsl:if test="UseInfo != 0 and (IncludeAuthor + IncludeEmail + IncludeDate) != 0">
    <p class="facts">
      <xsl:if test="IncludeAuthor != 0"><span dir="auto"><xsl:value-of select="Author"/></span></xsl:if>
      <xsl:if test="IncludeDate != 0 and Date"><span><xsl:value-of select="Date"/></span></xsl:if>
      <xsl:if test="IncludeEmail != 0">
        <xsl:choose>
          <xsl:when test="contains(Email, '@') and translate(Email, ' ?&amp;&lt;&gt;&quot;%#:/', '') = Email">
            <a href="mailto:{Email}"><xsl:value-of select="Email"/></a>
          </xsl:when>
          <xsl:otherwise><span dir="auto"><xsl:value-of select="Email"/></span></xsl:otherwise>
        </xsl:choose>
      </xsl:if>
    </p>
  </xsl:if>
</xsl:template>

<xsl:template name="header">
  <header class="top">
    <xsl:choose>
      <xsl:when test="$album/IncludeHeader != 0">
        <xsl:for-each select="$album/Header">
          <xsl:call-template name="logo"/>
          <xsl:choose>
            <xsl:when test="UseInfo != 0 and IncludeText != 0"><h1 dir="auto"><xsl:value-of select="Text"/></h1></xsl:when>
            <xsl:otherwise><h1 class="unseen"><xsl:value-of select="$album/TitleBarText"/></h1></xsl:otherwise>
          </xsl:choose>
          <xsl:call-template name="facts"/>
        </xsl:for-each>
      </xsl:when>
      <xsl:otherwise><h1 class="unseen"><xsl:value-of select="$album/TitleBarText"/></h1></xsl:otherwise>
    </xsl:choose>
    <xsl:call-template name="play"/>
  </header>
</xsl:template>

<xsl:template name="footer">
  <xsl:if test="$album/IncludeFooter != 0">
    <footer class="end">
      <xsl:for-each select="$album/Footer">
        <xsl:call-template name="logo"/>
        <xsl:if test="UseInfo != 0 and IncludeText != 0"><p dir="auto"><xsl:value-of select="Text"/></p></xsl:if>
        <xsl:call-template name="facts"/>
      </xsl:for-each>
    </footer>
  </xsl:if>
</xsl:template>

<!-- Scripts make it appear: without them there is no slide show. -->
<xsl:template name="play">
  <xsl:if test="$album/SlideshowDelay &gt;= 0 and count($pictures) &gt; 1">
    <button type="button" class="play" hidden="hidden">
      <xsl:call-template name="icon"><xsl:with-param name="path" select="'M6 4l13 8-13 8z'"/></xsl:call-template>
      <xsl:value-of select="$words/Slideshow"/>
    </button>
  </xsl:if>
</xsl:template>

<xsl:template name="icon">
  <xsl:param name="path"/>
  <svg viewBox="0 0 24 24" width="24" height="24" aria-hidden="true"><path d="{$path}"></path></svg>
</xsl:template>

<!-- "1 … 4 5 6 … 20", with the ways to the neighbours. -->
<xsl:template name="sheet-links">
  <xsl:variable name="now" select="CurrentThumbnailPageNumber"/>
  <xsl:if test="count($sheets) &gt; 1">
    <nav class="sheets" aria-label="{$words/Pages}">
      <xsl:call-template name="step">
        <xsl:with-param name="to" select="PreviousThumbnailPagePath"/><xsl:with-param name="way" select="'previous'"/>
      </xsl:call-template>
      <ul>
        <xsl:for-each select="$sheets[position() = 1 or position() = last() or (position() &gt;= $now - 1 and position() &lt;= $now + 1)]">
          <li>
            <xsl:if test="CurrentThumbnailPageNumber = $now - 1 and $now &gt; 3"><xsl:attribute name="class">gap</xsl:attribute></xsl:if>
            <xsl:if test="position() = last() and CurrentThumbnailPageNumber &gt; $now + 2"><xsl:attribute name="class">gap</xsl:attribute></xsl:if>
            <a href="{$prefix}{ThumbnailPagePath}">
              <xsl:if test="CurrentThumbnailPageNumber = $now"><xsl:attribute name="aria-current">page</xsl:attribute></xsl:if>
              <xsl:value-of select="CurrentThumbnailPageNumber"/>
            </a>
          </li>
        </xsl:for-each>
      </ul>
      <xsl:call-template name="step">
        <xsl:with-param name="to" select="NextThumbnailPagePath"/><xsl:with-param name="way" select="'next'"/>
      </xsl:call-template>
    </nav>
  </xsl:if>
</xsl:template>

<!-- An arrow to a neighbour; at the ends its place stays free. -->
<xsl:template name="step">
  <xsl:param name="to"/>
  <xsl:param name="way"/>
  <xsl:param name="ahead"/>
  <xsl:choose>
    <xsl:when test="$to = ''"><span class="step {$way}"></span></xsl:when>
    <xsl:otherwise>
      <a class="step {$way}" data-go="{$way}" href="{$prefix}{$to}">
        <xsl:attribute name="rel"><xsl:choose><xsl:when test="$way = 'next'">next</xsl:when><xsl:otherwise>prev</xsl:otherwise></xsl:choose></xsl:attribute>
        <xsl:attribute name="aria-label"><xsl:choose><xsl:when test="$way = 'next'"><xsl:value-of select="$words/Next"/></xsl:when><xsl:otherwise><xsl:value-of select="$words/Previous"/></xsl:otherwise></xsl:choose></xsl:attribute>
        <xsl:if test="$ahead != ''"><xsl:attribute name="data-ahead"><xsl:value-of select="concat($prefix, $ahead)"/></xsl:attribute></xsl:if>
        <xsl:choose>
          <xsl:when test="$way = 'next'"><xsl:call-template name="icon"><xsl:with-param name="path" select="'M9 5l7 7-7 7'"/></xsl:call-template></xsl:when>
          <xsl:otherwise><xsl:call-template name="icon"><xsl:with-param name="path" select="'M15 5l-7 7 7 7'"/></xsl:call-template></xsl:otherwise>
        </xsl:choose>
      </a>
    </xsl:otherwise>
  </xsl:choose>
</xsl:template>

<!-- What is said about a picture. Captions and notes stand by themselves; other values may have their names. -->
<xsl:template name="tags">
  <xsl:param name="tags"/>
  <xsl:param name="withNames" select="false()"/>
  <xsl:variable name="isText" select="' 19 20 56 59 60 105 511 515 '"/>
  <xsl:for-each select="$tags/Tag[contains($isText, concat(' ', ID, ' '))]">
    <p class="words" dir="auto"><xsl:value-of select="Value"/></p>
  </xsl:for-each>
  <xsl:if test="$tags/FileName"><p class="name" dir="auto"><xsl:value-of select="$tags/FileName/Value"/></p></xsl:if>
  <xsl:if test="$tags/Rating/Iterator">
    <p class="stars" role="img" aria-label="{count($tags/Rating/Iterator)} / 5">
      <xsl:for-each select="$tags/Rating/Iterator">★</xsl:for-each><span><xsl:for-each select="$tags/Rating/OffIterator">★</xsl:for-each></span>
    </p>
  </xsl:if>
  <xsl:variable name="others" select="$tags/Date | $tags/Tag[not(contains($isText, concat(' ', ID, ' ')))]"/>
  <xsl:choose>
    <xsl:when test="$others and $withNames">
      <dl>
        <xsl:for-each select="$others"><div><dt><xsl:value-of select="Name"/></dt><dd dir="auto"><xsl:value-of select="Value"/></dd></div></xsl:for-each>
      </dl>
    </xsl:when>
    <xsl:when test="$others">
      <p class="facts"><xsl:for-each select="$others"><span dir="auto"><xsl:value-of select="Value"/></span></xsl:for-each></p>
    </xsl:when>
  </xsl:choose>
</xsl:template>

<xsl:template name="thumbnail">
  <img src="{$prefix}{ThumbnailPath}" width="{ThumbnailWidth}" height="{ThumbnailHeight}" alt="{Title}" loading="lazy"/>
</xsl:template>

<!-- As large as the window allows, and never larger than its file. The figure around it has its size, in two variables. -->
<xsl:template name="photo">
  <img class="photo" src="{$prefix}{ImagePath}" width="{ImageWidth}" height="{ImageHeight}" alt="{Title}"/>
</xsl:template>

<!-- A page for one picture. -->
<xsl:template name="picture-bar">
  <xsl:param name="withTitle" select="true()"/>
  <xsl:variable name="number" select="CurrentImagePageNumber"/>
  <xsl:variable name="sheet" select="$sheets[ceiling($number div $picturesInSheet)]"/>
  <nav class="bar" aria-label="{$words/Home}">
    <a class="home" data-go="sheet" href="{$prefix}{$sheet/ThumbnailPagePath}#p{$number}">
      <xsl:call-template name="icon"><xsl:with-param name="path" select="'M4 4h6v6H4zM14 4h6v6h-6zM4 14h6v6H4zM14 14h6v6h-6z'"/></xsl:call-template>
      <span dir="auto">
        <xsl:choose>
          <xsl:when test="not($withTitle)"><xsl:value-of select="$words/Pages"/></xsl:when>
          <xsl:when test="$album/IncludeHeader != 0 and $album/Header/UseInfo != 0 and $album/Header/IncludeText != 0"><xsl:value-of select="$album/Header/Text"/></xsl:when>
          <xsl:otherwise><xsl:value-of select="$album/TitleBarText"/></xsl:otherwise>
        </xsl:choose>
      </span>
    </a>
    <span class="count"><xsl:value-of select="$number"/> / <xsl:value-of select="count($pictures)"/></span>
    <xsl:if test="$withTitle"><xsl:call-template name="play"/></xsl:if>
    <xsl:if test="FullSizeImagePath != ''">
      <a class="full" href="{$prefix}{FullSizeImagePath}" title="{FullSizeImageWidth} × {FullSizeImageHeight}">
        <xsl:call-template name="icon"><xsl:with-param name="path" select="'M9 4H4v5M15 4h5v5M9 20H4v-5M15 20h5v-5'"/></xsl:call-template>
        <span><xsl:value-of select="$words/FullSize"/></span>
      </a>
    </xsl:if>
  </nav>
</xsl:template>

<xsl:template name="picture-steps-and-photo">
  <xsl:call-template name="step">
    <xsl:with-param name="to" select="PreviousImagePagePath"/><xsl:with-param name="way" select="'previous'"/>
  </xsl:call-template>
  <xsl:call-template name="photo"/>
  <xsl:call-template name="step">
    <xsl:with-param name="to" select="NextImagePagePath"/><xsl:with-param name="way" select="'next'"/>
    <xsl:with-param name="ahead" select="following-sibling::Page[1]/ImagePath"/>
  </xsl:call-template>
</xsl:template>

</xsl:stylesheet>
