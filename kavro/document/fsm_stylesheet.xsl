<?xml version="1.0" encoding="ISO-8859-1"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:output method="html" encoding="UTF-8" doctype-system="about:legacy-compat"/>

  <xsl:template match="/level">
    <html>
      <head>
        <title><xsl:value-of select="@filename"/></title>
        <style>
          body { font: 14px sans-serif; margin: 2em; }
          h2 { border-bottom: 1px solid #999; margin: 1.5em 0 0.3em; }
          h3 { margin: 0.8em 0 0.2em; }
          h2 small, .when { color: #666; font-weight: normal; }
          pre { margin: 0.1em 0 0.1em 2em; }
          .comment { color: #2a7a2a; }
        </style>
      </head>
      <body>
        <h1><xsl:value-of select="@filename"/></h1>
        <xsl:if test="not(FSM)">
          <p>Here would stand the state machines of the level, or of what is selected, in which the searched text occurs. There are none.</p>
        </xsl:if>
        <ul>
          <xsl:for-each select="FSM">
            <xsl:sort select="@name"/>
            <li><a href="#{generate-id()}"><xsl:value-of select="@name"/></a></li>
          </xsl:for-each>
        </ul>
        <xsl:apply-templates select="FSM"><xsl:sort select="@name"/></xsl:apply-templates>
      </body>
    </html>
  </xsl:template>

  <xsl:template match="FSM">
    <h2 id="{generate-id()}"><xsl:value-of select="@name"/><small> (<xsl:value-of select="@parent_type"/>)</small></h2>
    <xsl:if test="state">
      <p>States: <xsl:for-each select="state">
        <xsl:if test="position() != 1">, </xsl:if><xsl:value-of select="."/>
        <xsl:if test=". = ../default_state"> (default)</xsl:if>
      </xsl:for-each></p>
    </xsl:if>
    <xsl:if test="custom_string">
      <p>Custom events: <xsl:for-each select="custom_string">
        <xsl:if test="position() != 1">, </xsl:if><xsl:value-of select="."/>
      </xsl:for-each></p>
    </xsl:if>
    <xsl:apply-templates select="handler"><xsl:sort select="@sortkey"/></xsl:apply-templates>
  </xsl:template>

  <xsl:template match="handler">
    <h3><xsl:value-of select="@name"/></h3>
    <xsl:apply-templates/>
  </xsl:template>

  <xsl:template match="sendbefore"><xsl:apply-templates/></xsl:template>
  <xsl:template match="sendonstate">
    <div class="when">in state <xsl:value-of select="@state"/></div>
    <xsl:apply-templates/>
  </xsl:template>
  <xsl:template match="sendafter">
    <div class="when">afterwards</div>
    <xsl:apply-templates/>
  </xsl:template>

  <xsl:template match="message">
    <pre>
      <xsl:if test="target != ''"><xsl:value-of select="target"/>-&gt;</xsl:if>
      <xsl:value-of select="message_name"/>(<xsl:for-each select="argument">
        <xsl:if test="position() != 1">, </xsl:if><xsl:value-of select="."/>
      </xsl:for-each>);</pre>
  </xsl:template>
  <xsl:template match="comment"><pre class="comment"><xsl:value-of select="."/></pre></xsl:template>
</xsl:stylesheet>
